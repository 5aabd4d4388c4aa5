import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { classifyActivation } from './classifyActivation.ts'
import { isDrawnHead } from './isDrawnHead.ts'

const page = (columns: readonly number[], heads = ['Date', 'Payee', 'Notes', 'Payment']) => `- generic:
  - generic:
${heads.map((head, index) => `    - button "${head}" [ref=e${index}] [box=${260 + 170 * index},153,47,26]`).join('\n')}
  - generic:
${[190, 222, 254]
  .map(
    y => `    - generic:\n${columns.map(x => `      - generic [box=${x},${y},150,30]: Kroger`).join('\n')}`,
  )
  .join('\n')}`
const COLUMNS = [260, 430, 600, 770]

it('knows the heads of a table of plain boxes from a row of buttons above a list', () => {
  const isHead = (columns: readonly number[]) => {
    const button = readingOf(page(columns)).elements.get('e1')
    return button !== undefined && isDrawnHead(button)
  }
  expect(isHead(COLUMNS)).toBe(true)
  expect(isHead([260, 430, 600, 667])).toBe(true)
  expect(isHead([260])).toBe(false)
})

it('sorts by "Payment" without a question, and pays with none', () => {
  const judge = (last: string) => {
    const reading = readingOf(page(COLUMNS, ['Date', 'Payee', 'Notes', last]))
    const state = { kind: 'page', url: 'http://a.example/', title: '', httpStatus: null, reading } as const
    return classifyActivation(reading.elements.get('e3'), state)
  }
  expect(judge('Payment')).toMatchObject({ cls: 'communicate', isOpen: true, mayStay: true })
  expect(judge('Pay')).toMatchObject({ cls: 'purchase' })
})

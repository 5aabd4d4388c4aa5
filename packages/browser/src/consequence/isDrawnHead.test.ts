import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { isDrawnHead } from './isDrawnHead.ts'

it('knows the heads of a table of plain boxes from a row of buttons above a list', () => {
  const heads = ['Date', 'Payee', 'Notes', 'Payment']
  const page = (columns: readonly number[]) => `- generic:
  - generic:
${heads.map((head, index) => `    - button "${head}" [ref=e${index}] [box=${260 + 170 * index},153,47,26]`).join('\n')}
  - generic:
${[190, 222, 254]
  .map(
    y => `    - generic:\n${columns.map(x => `      - generic [box=${x},${y},150,30]: Kroger`).join('\n')}`,
  )
  .join('\n')}`
  const isHead = (columns: readonly number[]) => {
    const button = readingOf(page(columns)).elements.get('e1')
    return button !== undefined && isDrawnHead(button)
  }
  expect(isHead([260, 430, 600, 770])).toBe(true)
  expect(isHead([260, 430, 600, 667])).toBe(true)
  expect(isHead([260])).toBe(false)
})

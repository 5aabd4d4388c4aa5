import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import { type PageReading, readingOf } from './PageReading.ts'
import { PressChain } from './PressChain.ts'

it('knows what stood in a text that its page shows again after "Preview", and what brought it at first', () => {
  const editor = (text: string, ref: string, first?: string) =>
    ({
      ...readingOf(
        `- main [ref=${ref}1]:\n  - textbox [ref=${ref}2]: ${text}\n  - button "Preview" [ref=${ref}3]`,
      ),
      document: ref,
      ...(first && { firstTexts: new Map([[`${ref}2`, first]]) }),
    }) as PageReading
  const chain = new PressChain()
  const asked = page('- main [ref=e1]:\n  - button "Recover draft" [ref=e2]', '/', 'one')
  chain.press(asked.elements.get('e2'), asked, { isConsequential: true })
  const written = editor('Water the leeks', 'f1e', 'Water the beans')
  chain.see(written)
  chain.press(written.elements.get('f1e3'), written, { isConsequential: true })
  const shown = editor('Water the leeks', 'f2e')
  chain.see(shown)
  expect(chain.firstTextsIn(shown).get('f2e2')).toBe('Water the beans')
  expect(chain.bringerOf(shown)?.name).toBe('Recover draft')
})

import { expect, it } from 'vitest'
import { parseAriaSnapshot } from './ariaSnapshot.ts'
import { partsAround } from './partsAround.ts'

const BUTTONS = Array.from({ length: 11 }, (_, index) => `- button "Tool ${index}"`).join('\n  ')

/** The parts around the element e1 of an outline. */
function around(outline: string) {
  const element = parseAriaSnapshot(outline).get('e1')
  return [...(element ? partsAround(element) : [])].map(({ element, text, fields }) => {
    return { role: element.role, text, fields: fields.map(({ name, text }) => `${name}: ${text}`) }
  })
}

it('tells the question of a dialog, and nothing of the page behind it', () => {
  const page = `- generic:
  ${BUTTONS}
  - dialog "Confirm":
    - paragraph:
      - text: Delete
      - strong: "3"
      - text: files?
    - paragraph: They can't be restored.
    - generic:
      - button "Cancel"
      - button "OK" [ref=e1]`
  expect(around(page)).toEqual([
    { role: 'generic', text: '', fields: [] },
    { role: 'dialog', text: "Confirm\nDelete 3 files?\nThey can't be restored.", fields: [] },
  ])
})

it('tells what stands beside a button, and what was entered there, up to the page itself', () => {
  const page = `- generic:
  ${BUTTONS}
  - generic:
    - text: "Total: 20 €"
    - textbox "Name": Ann
    - combobox "Country":
      - option "Greece" [selected]
    - paragraph:
      - button "Order" [ref=e1]`
  expect(around(page)).toEqual([
    { role: 'paragraph', text: '', fields: [] },
    { role: 'generic', text: 'Total: 20 €', fields: ['Name: Ann', 'Country: '] },
  ])
})

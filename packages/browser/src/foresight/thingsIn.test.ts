import { expect, it } from 'vitest'
import { asksNoMore } from '../consequence/asksNoMore.ts'
import { thingsIn } from './thingsIn.ts'

it('takes a "yes" to a part of a page for none to the whole', () => {
  const album = { label: 'Page', value: 'Summer 2026' }
  const picture = { label: 'Selected', value: 'Lake · 4 MB' }
  const asksAgain = (question: string, ...read: Parameters<typeof thingsIn>[0]) =>
    asksNoMore(question, { name: 'Delete', things: thingsIn(read) })
  expect(asksAgain('Delete Summer 2026?', album)).toBe(true)
  expect(asksAgain('Delete Lake?', picture, album)).toBe(true)
  expect(asksAgain('Delete Summer 2026?', picture, album)).toBe(false)
  const tablet = { label: 'Which one', value: "Tom's tablet · Disconnected" }
  const dialog = { label: 'Page', value: "Edit Device (Tom's tablet)" }
  expect(asksAgain("Delete device Tom's tablet?", tablet, dialog)).toBe(true)
  expect(asksAgain('Delete this device?', tablet, dialog)).toBe(false)
  expect(asksAgain("Delete device Tom's tablet?", tablet, album)).toBe(false)
})

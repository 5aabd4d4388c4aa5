import { expect, it } from 'vitest'
import { readingOf } from './PageReading.ts'
import { NO_FACTS } from './pageFacts.ts'
import { isQuestionPage } from './questionPages.ts'

it.each([
  ['a form for its own address', '/bookings/7/delete', '/bookings', true, true],
  ['a list, after what its address says was done', '/bookings/7/delete', '/bookings/8/delete', true, false],
  ['a form for another address', '/bookings/7/delete', '/bookings', false, false],
  ['an address that may do many things', '/?do=delete&id=7', '/', true, false],
])('takes a page for a question by %s', (_, address, link, asksItself, isQuestion) => {
  const outline = `- link "More" [ref=e1]:\n  - /url: ${link}\n- button "Yes" [ref=e2]`
  const reading = readingOf(outline, { ...NO_FACTS, asksItself })
  expect(isQuestionPage(`https://choir.example${address}`, reading)).toBe(isQuestion)
})

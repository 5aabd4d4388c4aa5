import { expect, test } from 'vitest'
import { TaskPages } from './TaskPages.ts'

function begin(isOpen: (taskId: string) => boolean) {
  return new TaskPages(() => ({ hasTab: true, isUnsent: false, end: () => {} }), isOpen)
}

test('keeps the page of a conversation, and lets a specialist work on that of the task that waits for it', () => {
  const pages = begin(() => true)
  const first = pages.of({ id: 'book', rootId: 'book' })
  const conversation = { id: 'book', title: 'Book a table' }
  expect(pages.of({ id: 'cancel', rootId: 'cancel', follows: 'book', conversation })).toBe(first)
  expect(pages.of({ id: 'search', rootId: 'cancel' })).toBe(first)
  expect(pages.of({ id: 'cake', rootId: 'cake' })).not.toBe(first)
  expect(pages.find('search')).toBe(first)
})

test('closes the pages of ended tasks that were used longest ago, and those with something unsent last', () => {
  const pages = begin(id => id === '0')
  const made = Array.from({ length: 14 }, (_, id) => pages.of({ id: String(id), rootId: String(id) }))
  Object.assign(made[1] ?? {}, { isUnsent: true })
  expect(pages.outdated().map(page => made.indexOf(page))).toEqual([4, 3, 2])
})

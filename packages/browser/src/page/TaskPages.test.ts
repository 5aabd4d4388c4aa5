import { expect, onTestFinished, test, vi } from 'vitest'
import { TaskPages } from './TaskPages.ts'

function begin(isOpenTask: (taskId: string) => boolean) {
  const isScheduledTask = (id: string) => id.startsWith('run')
  const make = () => ({ hasTab: true, isUnsent: false, isSending: false, end: () => {} })
  return new TaskPages(make, { isOpenTask, isScheduledTask })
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

test('closes the pages of ended tasks but the last one, and that ten minutes later', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const pages = begin(id => id === 'open')
  const ids = ['open', 'first', 'sending', 'last', 'run 1', 'run 2']
  const made = new Map(ids.map(id => [pages.of({ id, rootId: id }), id]))
  const outdated = () => pages.outdated().map(page => made.get(page))
  Object.assign(pages.find('sending') ?? {}, { isSending: true })
  expect(outdated()).toEqual(['run 2', 'run 1', 'first'])
  vi.setSystemTime(Date.now() + 600_000)
  expect(outdated()).toEqual(['run 2', 'run 1', 'last', 'first'])
})

test('tells which other tasks would lose what they have written', () => {
  const pages = begin(id => id !== 'ended')
  for (const id of ['own', 'other', 'ended', 'reading']) {
    Object.assign(pages.of({ id, rootId: id }), { isUnsent: id !== 'reading' })
  }
  expect(pages.unsentBeside('own')).toEqual(['other'])
})

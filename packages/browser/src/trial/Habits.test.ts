import { expect, test } from 'vitest'
import { Habits } from './Habits.ts'

const poll = (body: string) => ({ method: 'POST', url: 'https://a.example/json', kind: 'xhr', body })

test('knows what a page does again and again by itself, though it counts on', () => {
  const habits = new Habits()
  habits.note(poll('{"ask":"state","number":4}'), false)
  expect(habits.has(poll('{"ask":"state","number":5}'))).toBe(false)
  habits.note(poll('{"ask":"state","number":5}'), false)
  expect(habits.has(poll('{"ask":"state","number":6}'))).toBe(true)
  expect(habits.has(poll('{"do":"remove","number":6}'))).toBe(false)
})

test('takes what a press sent for no habit, however often it is tried again', () => {
  const habits = new Habits()
  habits.note(poll('{"book":"7"}'), true)
  for (let attempt = 0; attempt < 5; attempt++) habits.note(poll('{"book":"7"}'), false)
  expect(habits.has(poll('{"book":"7"}'))).toBe(false)
  // What is tried again because it failed isn't answered well.
  habits.noteAnswer(poll('{"book":"7"}'))
  expect(habits.has(poll('{"book":"7"}'))).toBe(true)
  habits.note(poll('{"book":"7"}'), false)
  expect(habits.has(poll('{"book":"7"}'))).toBe(false)
})

import { expect, it } from 'vitest'
import { whyPaused } from './whyPaused.ts'

it.each([
  ['Paused by you.', ''],
  ['Stopped: Stopped from the Velmora window', 'Stopped from the Velmora window.'],
  [
    'Paused: the screen is locked. Resume when you are back.',
    'The screen is locked. Resume when you are back.',
  ],
  [
    'Step limit reached: 60 of 60 model steps. Raise the budget or resume to continue.',
    'Step limit reached: 60 of 60 model steps. Resume to let it go on.',
  ],
  [
    'Task budget reached: $0.06 of $0.05. Raise the budget or resume to continue.',
    'Spending limit reached: $0.06 of $0.05. Resume to let it spend more.',
  ],
  [
    "Clerk's daily budget reached: $2.00 of $2.00. Raise the budget or resume to continue.",
    "Clerk's daily budget reached: $2.00 of $2.00. Raise it in Agents, or resume tomorrow.",
  ],
  [
    'Daily model budget reached: $10.00 of $10.00. Raise the budget or resume to continue.',
    'Daily model budget reached: $10.00 of $10.00. Raise it in Settings → Autonomy & budgets, or resume tomorrow.',
  ],
])('says of "%s" what it means for the user', (stateReason, words) => {
  expect(whyPaused({ stateReason })).toBe(words)
})

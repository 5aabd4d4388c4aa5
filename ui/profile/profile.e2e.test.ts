import type { ProfileFact, ProfileQuestion, Suggestion } from '@velmora/core/types'
import { expect } from 'vitest'
import { SIGNED_OUT } from '../testing/account.ts'
import { sampleSchedule, UNTESTED } from '../testing/automation.ts'
import { lookAt } from '../testing/lookAt.ts'
import { QUESTIONS, sampleFact, sampleSuggestion } from '../testing/profile.ts'
import { test } from '../testing/test.ts'

const FACTS: readonly ProfileFact[] = [
  sampleFact(1, 'I run a small design studio with four people'),
  sampleFact(2, 'Filing invoices from Downloads every Friday, and a weekly status report for each client', {
    topic: 'repeats',
  }),
  sampleFact(3, 'Uses Excel on most days (5 of 6 days observed), usually from about 09:15.', {
    topic: 'tools',
    provenance: 'observed',
  }),
  sampleFact(4, 'Anything in my Tax folder', { topic: 'never_without_asking' }),
]
const SUGGESTIONS: readonly Suggestion[] = [
  sampleSuggestion(1, 'Draft the weekly status report', { status: 'accepted', score: 6 }),
  sampleSuggestion(2, 'Collect new invoices into one folder', {
    timetable: 'Every Friday at 16:00',
    autonomy: 'guided',
    rationale: 'You mentioned invoices or receipts.',
    permissions: ['Read Downloads', 'Save copies into your Invoices folder (asks first)'],
    needs: [],
    estimatedCostUsd: 0.25,
    score: 3,
  }),
  sampleSuggestion(3, 'Morning summary of new files in Downloads'),
  sampleSuggestion(4, 'Tomorrow’s meetings briefing', { status: 'dismissed', score: 7.5 }),
]
const route = { view: 'profile' } as const
const ABOUT = 'About your work'

test.for([
  { width: 1200, height: 800 },
  { width: 880, height: 600 },
])('Everybody can read and use the profile at $width × $height', async (size, { open }) => {
  const { page } = await open({
    ...size,
    route,
    answers: {
      discoveryQuestions: () => QUESTIONS,
      listProfile: () => ({ facts: FACTS, suggestions: SUGGESTIONS }),
    },
  })
  expect(await lookAt(page, `profile-${size.width}`)).toEqual([])
  expect(await page.locator('[data-fact]').count()).toBe(4)
  await page.getByText(ABOUT).click()
  expect(await lookAt(page, `profile-work-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Edit' }).first().click()
  await page.locator('[data-suggestion]').first().scrollIntoViewIfNeeded()
  expect(await lookAt(page, `profile-suggestions-${size.width}`)).toEqual([])
  const titles = await page.locator('[data-suggestion] h4').allTextContents()
  expect(titles.slice(0, 2)).toEqual([
    'Morning summary of new files in Downloads',
    'Collect new invoices into one folder',
  ])
})

test('Answers bring ideas, and one of them becomes a schedule', async ({ open }) => {
  let questions: readonly ProfileQuestion[] = QUESTIONS
  let facts: readonly ProfileFact[] = []
  let suggestions: readonly Suggestion[] = []
  const made = sampleSchedule(1, 'Morning summary', UNTESTED)
  const { page, bridge, send } = await open({
    route,
    answers: {
      getAccountStatus: () => ({ ...SIGNED_OUT, aiSource: 'byok' }),
      discoveryQuestions: () => questions,
      listProfile: () => ({ facts, suggestions }),
      async answerQuestion(topic, text) {
        const fact = sampleFact(facts.length, text, { topic })
        facts = [...facts, fact]
        questions = questions.filter(question => question.topic !== topic)
        suggestions = [sampleSuggestion(1, 'Morning summary')]
        await send({ type: 'discovery.changed' })
        return fact
      },
      dismissQuestion: () => {},
      acceptSuggestion: () => ({ suggestion: sampleSuggestion(1, 'Morning summary'), schedule: made }),
      listSchedules: () => [made],
      suggestWithModel() {
        throw new Error('More ideas from the model need a model key.')
      },
    },
  })
  await page.getByText(ABOUT).click()
  await page.getByText('Nothing yet — answer a question above.').waitFor()
  await page.getByLabel('What do you do?').fill('I write ')
  await page.getByLabel('Which apps and services').fill('Word')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('One quick question').waitFor()
  // "Save" can't be pressed any more.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT')
  await page.getByRole('button', { name: 'Skip' }).click()
  await page.getByText('to Anthropic, with your key. “Keep out of” is never sent.').waitFor()
  await page.getByRole('button', { name: 'More ideas from the model' }).click()
  await page.getByText('More ideas from the model need a model key.').waitFor()
  await page.getByRole('button', { name: 'Set it up' }).click()
  await page.getByText('Off — needs a test run').waitFor()
  expect(bridge.callsOf('answerQuestion')).toEqual([
    ['work', 'I write'],
    ['tools', 'Word'],
  ])
  expect(bridge.callsOf('dismissQuestion')).toEqual([['repeats']])
})

test('A refused correction stays in its field', async ({ open }) => {
  const { page, bridge } = await open({
    route,
    answers: {
      discoveryQuestions: () => [],
      listProfile: () => ({ facts: FACTS, suggestions: [] }),
      updateProfileFact() {
        throw new Error('The text is empty.')
      },
    },
  })
  await page.getByText(ABOUT).click()
  await page.getByRole('button', { name: 'Edit' }).first().click()
  await page.getByLabel('Edit').fill(' ')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('The text is empty.').waitFor()
  bridge.answer({ updateProfileFact: () => sampleFact(1, 'I paint') })
  await page.getByLabel('Edit').fill('I paint')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByLabel('Edit').waitFor({ state: 'detached' })
  expect(await page.getByText('Help Velmora help you').count()).toBe(0)
})

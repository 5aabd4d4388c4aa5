import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Council, CouncilRound } from '../../src/shared/bridge/index.ts'
import { COUNCIL_OPTIONS, RUNNING_COUNCIL, sampleOption, sampleSeats } from '../testing/councils.ts'
import { lookAt } from '../testing/lookAt.ts'
import { LOADED_AI } from '../testing/models.ts'
import { test } from '../testing/test.ts'

const START = { view: 'council' } as const
const DETAIL = { view: 'council', councilId: RUNNING_COUNCIL.id } as const
const field = (page: Page) => page.getByRole('textbox', { name: 'Question for the council' })
const member = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const [ANSWERS, REVIEW] = RUNNING_COUNCIL.rounds as [CouncilRound, CouncilRound]

test('A question goes to the chosen models and opens its council', async ({ open }) => {
  let refusal: string | undefined = 'The engine is not ready.'
  const { page, bridge, go } = await open({
    route: START,
    answers: {
      startCouncil: () => {
        if (refusal) throw new Error(refusal)
        return RUNNING_COUNCIL
      },
    },
  })
  await member(page, 'Granite 4.2 3B').click()
  await member(page, 'Claude Opus 5.5').click()
  await page.getByRole('radio', { name: 'Quick' }).click()
  await page.getByText('Each model answers on its own, then you get one verdict.').waitFor()
  await field(page).fill(' Why? ')
  await field(page).press('Enter')
  await page.getByRole('alert').getByText('The engine is not ready.').waitFor()
  refusal = undefined
  await page.getByRole('button', { name: 'Ask the council' }).click()
  await page.getByRole('heading', { name: RUNNING_COUNCIL.question }).waitFor()
  const members = ['local:qwen3-8b:q4_k_m', 'anthropic:claude-sonnet-5-5', 'anthropic:claude-opus-5-5']
  expect(bridge.callsOf('startCouncil').at(-1)).toEqual([{ question: 'Why?', members, rounds: 1 }])
  // The next question goes to the same ones, from wherever it is asked.
  await go({ view: 'home' })
  await page.getByRole('textbox').first().fill('And then?')
  await page.getByRole('button', { name: 'Council', exact: true }).last().click()
  await page.getByRole('heading', { name: RUNNING_COUNCIL.question }).waitFor()
  expect(bridge.callsOf('startCouncil').at(-1)).toEqual([{ question: 'And then?', members }])
})

test('A model that stops gives its seat free, and five are the most', async ({ open }) => {
  const six = ['a', 'b', 'c', 'd', 'e', 'f'].map(key => sampleOption({ key: `local:${key}:q4`, label: key }))
  const { page, bridge, send } = await open({
    route: START,
    answers: { councilOptions: () => six.slice(0, 5), startCouncil: () => RUNNING_COUNCIL },
  })
  const pressed = () => page.locator('.members [aria-pressed="true"]').allInnerTexts()
  await expect.poll(pressed).toEqual(['a', 'b', 'c', 'd', 'e'])
  bridge.answer({ councilOptions: () => six })
  await send({ type: 'ai.status', status: LOADED_AI })
  await member(page, 'f').click()
  expect(await pressed()).toEqual(['a', 'b', 'c', 'd', 'e'])
  bridge.answer({ councilOptions: () => six.slice(1) })
  await send({ type: 'ai.status', status: LOADED_AI })
  await expect.poll(pressed).toEqual(['b', 'c', 'd', 'e'])
  await member(page, 'f').click()
  await field(page).fill('Why?')
  await field(page).press('Enter')
  await page.getByRole('heading', { name: RUNNING_COUNCIL.question }).waitFor()
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe(RUNNING_COUNCIL.question)
  expect(bridge.callsOf('startCouncil')).toMatchObject([
    [{ members: ['b', 'c', 'd', 'e', 'f'].map(key => `local:${key}:q4`) }],
  ])
})

test('A council is followed through its events, and what is late doesn’t take it back', async ({ open }) => {
  let answer = (_: Council) => {}
  const answered = new Promise<Council>(resolve => {
    answer = resolve
  })
  const { page, send } = await open({ route: START, answers: { getCouncil: () => answered } })
  await page.getByRole('button', { name: /^Should we replace/ }).click()
  const updated = (change: Partial<Council>) =>
    send({ type: 'council.updated', council: { ...RUNNING_COUNCIL, ...change } })
  await page.getByText('Loading…').waitFor()
  await updated({ rounds: [ANSWERS], verdict: null })
  await page.getByText('Each member is answering on its own.').waitFor()
  answer({ ...RUNNING_COUNCIL, state: 'failed', error: 'Out of date' })
  await updated({ verdict: null })
  const shown = page.getByRole('tab', { selected: true })
  await expect.poll(() => shown.innerText()).toBe('After reading each other')
  await page.getByRole('tab', { name: 'Their own answers' }).click()
  await updated({})
  expect(await shown.innerText()).toBe('Their own answers')
  await updated({ state: 'done', verdict: { state: 'done', text: 'Wait.' } })
  await page.getByText('Wait.', { exact: true }).waitFor()
  expect(await page.getByText('Out of date').count()).toBe(0)
  expect(await page.getByRole('button', { name: 'Stop', exact: true }).count()).toBe(0)
})

test('A stopped council has nothing under way', async ({ open }) => {
  const [first, second, third] = ANSWERS.entries.map(entry => ({ ...entry, text: null, error: null }))
  if (!first || !second || !third) throw new Error('The sample has three seats.')
  const council: Council = {
    ...RUNNING_COUNCIL,
    verdict: null,
    rounds: [
      {
        kind: 'answer',
        entries: [
          { ...first, state: 'running', text: 'Half an ans' },
          { ...second, state: 'running' },
          { ...third, state: 'pending' },
        ],
      },
    ],
  }
  const { page, bridge } = await open({ route: DETAIL, answers: { getCouncil: () => council } })
  await page.getByText('Waiting its turn (one model answers one thing at a time)').waitFor()
  await page.getByRole('img', { name: 'Answering' }).waitFor()
  expect(await page.locator('.live').count()).toBe(1)
  bridge.answer({ cancelCouncil: () => ({ ...council, state: 'cancelled' }) })
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await page.getByText('Stopped before a verdict.').waitFor()
  expect(await page.getByText('Stopped before it answered.').count()).toBe(2)
  await page.getByText('Half an ans').waitFor()
  expect(await page.locator('.live').count()).toBe(0)
  expect(await lookAt(page, 'council-stopped')).toEqual([])
  bridge.answer({ concludeCouncil: () => ({ ...council, verdict: { state: 'running', text: null } }) })
  await page.getByRole('button', { name: 'Get a verdict from these answers' }).click()
  await page.getByText('Writing the verdict from what they said').waitFor()
})

test('The council can be read and used by everybody, also in a small window', async ({ open }) => {
  const { page, go, bridge, send } = await open({ route: DETAIL })
  const faults: string[] = []
  const look = async (name: string) => {
    for (const [width, height] of [
      [1200, 800],
      [880, 600],
    ] as const) {
      await page.setViewportSize({ width, height })
      faults.push(...(await lookAt(page, `council-${name}-${width}`)))
    }
  }
  await page.getByText('Where they differed').waitFor()
  await look('verdict')
  const seats = sampleSeats('Analyst · Qwen3 8B', 'Skeptic · Qwen3 8B', 'Pragmatist · Qwen3 8B').map(seat => {
    return { ...seat, role: seat.label.split(' ')[0] ?? null }
  })
  const [first, second, third] = REVIEW.entries
  if (!first || !second || !third) throw new Error('The sample has three seats.')
  const entries = [
    {
      ...first,
      state: 'failed',
      text: null,
      error: 'It gave no answer (it may have run out of room while thinking).',
    },
    { ...second, state: 'running', text: null },
    { ...third, state: 'pending', text: null },
  ] as const
  const question = `Which offer is the best?\n\n${'Offer: 12 panels, 5 kWh of storage, 14,300 euros.\n'.repeat(40)}`
  const alone = {
    question,
    seats,
    singleModel: true,
    rounds: [{ kind: 'answer', entries }],
    verdict: null,
  } as const
  await send({ type: 'council.updated', council: { ...RUNNING_COUNCIL, ...alone } })
  await page.getByText('Three perspectives on Qwen3 8B').waitFor()
  await look('answers')
  await go(START)
  await page.getByRole('heading', { name: 'Earlier' }).waitFor()
  await look('start')
  bridge.answer({
    councilOptions: () =>
      COUNCIL_OPTIONS.map(option => ({ ...option, available: false, reason: 'Load a model first.' })),
  })
  await go({ view: 'home' })
  await go(START)
  await member(page, 'Open Models').waitFor()
  await look('nobody')
  expect(faults).toEqual([])
})

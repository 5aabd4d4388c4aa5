import type { ObservationStatus } from '@velmora/core/types'
import { expect } from 'vitest'
import { lookAt } from '../../testing/lookAt.ts'
import { NOT_OBSERVING, OBSERVING, PATTERNS, sampleSpan } from '../../testing/profile.ts'
import { test } from '../../testing/test.ts'

const route = { view: 'settings', section: 'privacy' } as const
const SPANS = [
  sampleSpan(0),
  sampleSpan(1, { name: 'Outlook', category: 'email', seconds: 130 }),
  sampleSpan(2, { name: 'Word', category: 'documents', title: 'Offer for …\\Acme.docx' }),
]

test.for([
  { width: 1200, height: 800 },
  { width: 880, height: 600 },
])('Everybody can read and use observation at $width × $height', async (size, { open }) => {
  let status = NOT_OBSERVING
  const { page, send } = await open({
    ...size,
    route,
    answers: {
      getObservationStatus: () => status,
      observedPatterns: () => PATTERNS,
      listObservedActivity: () => SPANS,
    },
  })
  expect(await lookAt(page, `privacy-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Turn on…' }).click()
  expect(await lookAt(page, `privacy-consent-${size.width}`)).toEqual([])
  status = OBSERVING
  await send({ type: 'observation.changed' })
  await page.getByText('Observing — now: Excel').scrollIntoViewIfNeeded()
  expect(await lookAt(page, `privacy-on-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'See what was recorded (418)' }).click()
  await page.getByRole('button', { name: 'Delete everything recorded' }).click()
  await page.getByText('…\\Acme.docx').scrollIntoViewIfNeeded()
  expect(await lookAt(page, `privacy-recorded-${size.width}`)).toEqual([])
})

test('Observation is agreed to, limited, paused and wiped', async ({ open }) => {
  let status: ObservationStatus = NOT_OBSERVING
  const { page, bridge, send } = await open({
    route,
    answers: {
      getObservationStatus: () => status,
      observedPatterns: () => [],
      consentObservation: () => change(OBSERVING),
      setObservationExclusions: ({ apps, categories }) =>
        change({
          ...(apps && { excludedApps: apps }),
          ...(categories && { excludedCategories: categories }),
        }),
      pauseObservation: () => change({ recording: false, paused: true }),
      wipeObservation: () => change({ storedSpans: 0 }),
    },
  })
  /** The page hears of it late. */
  const change = (changed: Partial<ObservationStatus>) => {
    status = { ...status, ...changed }
    return status
  }
  const hear = () => send({ type: 'observation.changed' })

  await page.getByRole('button', { name: 'Turn on…' }).click()
  const turnOn = page.getByRole('button', { name: 'Turn on observation' })
  expect(await turnOn.isDisabled()).toBe(true)
  await page.getByLabel('I agree to activity observation').check()
  await turnOn.click()
  await hear()
  expect(bridge.callsOf('consentObservation')).toEqual([[1]])

  await page.getByLabel('Email').click()
  await page.getByLabel('Design').click()
  await page.getByPlaceholder('Program, e.g. spotify.exe').fill('Steam')
  await page.getByRole('button', { name: 'Leave out' }).click()
  await page.getByRole('button', { name: 'spotify.exe ✕' }).click()
  await hear()
  await page.getByRole('button', { name: 'Steam ✕' }).waitFor()
  expect(status).toMatchObject({
    excludedCategories: ['games', 'chat', 'email', 'design'],
    excludedApps: ['signal.exe', 'Steam'],
  })

  change({ problem: 'The desktop helper did not answer.' })
  await hear()
  await page.getByText('tries again every few seconds. The desktop helper did not answer.').waitFor()
  await page.getByLabel('Activity observation').getByRole('button', { name: 'Pause', exact: true }).click()
  await hear()
  await page.getByText('Observation paused').waitFor()
  expect(bridge.callsOf('pauseObservation')).toEqual([[null]])

  await page.getByRole('button', { name: 'Delete everything recorded' }).click()
  await page.getByText('Deletes all recorded activity').waitFor()
  await page.getByRole('button', { name: 'Yes, delete everything' }).click()
  await page.getByText('Deletes all recorded activity').waitFor({ state: 'hidden' })
})

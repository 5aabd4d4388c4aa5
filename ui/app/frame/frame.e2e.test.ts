import { expect } from 'vitest'
import { SIGNED_IN } from '../../testing/account.ts'
import { isFocused, isInSight } from '../../testing/browser.ts'
import { PERF } from '../../testing/models.ts'
import {
  HEADLINES,
  manyTasks,
  minutesAgo,
  SETTINGS,
  sampleApproval,
  sampleTask,
} from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'
import { sampleUpdates } from '../../testing/updates.ts'

test('The rail stops everything once, says why when it can’t, and turns automation on again', async ({
  open,
}) => {
  const { page, bridge, send } = await open({
    answers: {
      stopAll: () => {
        throw new Error('The engine is not ready.')
      },
      // A name that doesn't fit must not push the buttons out of the rail.
      getAccountStatus: () => ({
        ...SIGNED_IN,
        user: { email: 'ana-katharina.hohenstein@studio.example.com', name: '', emailVerified: true },
      }),
    },
  })
  const stop = page.getByRole('button', { name: 'Stop all' })
  expect(await stop.getAttribute('title')).toBe('Stop all (Ctrl+Alt+Esc)')
  await stop.click()
  await page.getByRole('alert').getByText('The engine is not ready.').waitFor()
  await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  await page.getByRole('button', { name: 'Turn automation on' }).click()
  await expect.poll(() => bridge.callsOf('setAutomationEnabled')).toEqual([[true]])
  expect(await page.getByRole('alert').count()).toBe(0)
  await page.getByRole('button', { name: 'Settings' }).click()
  expect(await page.locator('main').getAttribute('data-view')).toBe('settings')
})

test('Hammering on the stop button leaves automation off', async ({ open }) => {
  const { page, bridge, send } = await open()
  const box = await page.getByRole('button', { name: 'Stop all' }).boundingBox()
  if (!box) throw new Error('The button does not show.')
  await page.mouse.move(box.x + 10, box.y + 10)
  await page.mouse.down({ clickCount: 1 })
  await page.mouse.up({ clickCount: 1 })
  await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  const turnOn = page.getByRole('button', { name: 'Turn automation on' })
  await expect.poll(() => turnOn.isEnabled()).toBe(true)
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(bridge.callsOf('setAutomationEnabled')).toEqual([])
  await turnOn.click()
  await expect.poll(() => bridge.callsOf('setAutomationEnabled')).toEqual([[true]])
})

test('What waits for the user shows in the title bar, the rail and the recent tasks', async ({ open }) => {
  const { page, send } = await open({ answers: { listOpenQuestions: () => [] } })
  const activity = page.getByRole('button', { name: 'Activity 1 needs you' })
  await page.getByRole('button', { name: '1 needs you', exact: true }).click()
  await page.getByRole('button', { name: 'Sort the invoices in Downloads by date — needs you' }).waitFor()

  await send({ type: 'approval.updated', approval: sampleApproval({ state: 'approved' }) })
  expect(await activity.count()).toBe(0)
  await page.getByRole('button', { name: 'Activity 2 working' }).click()
  expect(await page.locator('main').getAttribute('data-view')).toBe('needs')
  await page.getByRole('button', { name: 'Working on 2 tasks' }).click()
  expect(await page.locator('main').getAttribute('data-view')).toBe('now')
})

test('Banners say what goes on and act on it', async ({ open }) => {
  const update = (version: string) => sampleUpdates({ state: { phase: 'ready', version, notes: [] } })
  const { page, bridge, send } = await open({
    answers: {
      getSettings: () => ({ ...SETTINGS, backgroundNoticeMissed: true }),
      getUpdateStatus: () => update('0.2.0'),
      pauseTask: () => HEADLINES,
    },
  })
  await page.getByRole('button', { name: 'Later' }).click()
  expect(await page.getByText('Velmora 0.2.0 is ready.').count()).toBe(0)
  await send({ type: 'updates.status', status: update('0.3.0') })
  await page.getByText('Velmora 0.3.0 is ready.').waitFor()

  await page.getByRole('button', { name: 'Got it' }).click()
  await expect.poll(() => bridge.callsOf('updateSettings')).toEqual([[{ backgroundNoticeMissed: false }]])

  await send({ type: 'foreground.changed', ownerTaskId: HEADLINES.id })
  const inUse = page.locator('.banner[data-tone="live"]')
  await inUse.getByRole('button', { name: 'Stop' }).click()
  await expect.poll(() => bridge.callsOf('pauseTask')).toEqual([[HEADLINES.id]])
  await inUse.getByRole('button', { name: HEADLINES.title }).click()
  expect(await page.locator('main').getAttribute('data-view')).toBe('task')
  await inUse.getByRole('button', { name: 'Stop' }).focus()
  await send({ type: 'foreground.changed', ownerTaskId: null })
  expect(await page.locator('main').evaluate(isFocused)).toBe(true)
})

test('That automation is off stays in sight on a long page, and so does a new task in the rail', async ({
  open,
}) => {
  const { page, send } = await open({ route: { view: 'done' }, answers: { listTasks: () => manyTasks(200) } })
  await page.locator('main').evaluate(main => main.scrollTo(0, 2000))
  await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  expect(await page.locator('.banner').evaluate(isInSight)).toBe(true)

  await page.locator('.rail-tasks').evaluate(list => list.scrollTo(0, 900))
  const task = sampleTask({ title: 'Count the photos', state: 'queued', createdAt: minutesAgo(0) })
  await send({ type: 'task.updated', task })
  const entry = page.locator('.rail-task .grow', { hasText: task.title })
  await expect.poll(() => entry.evaluate(isInSight)).toBe(true)
})

test('One request at a time reads the load, and none while nobody looks', async ({ open }) => {
  const { page, bridge } = await open()
  const reads = () => bridge.callsOf('getPerf').length
  await expect.poll(reads).toBeGreaterThan(0)
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 100))
  const soFar = reads()
  await page.clock.runFor(2000)
  await expect.poll(reads).toBe(soFar + 1)
  await page.evaluate(() => Object.defineProperty(document, 'hidden', { get: () => true }))
  await page.clock.runFor(6000)
  expect(reads()).toBe(soFar + 1)
})

test('The page stands still while nobody types and the computer rests', async ({ open }) => {
  let reads = 0
  const samples = (shift: number) =>
    PERF.samples.map((sample, index) => ({ ...sample, cpu: (index + shift) % 2 ? 0.6 : 1.4 }))
  const getPerf = () => ({ ...PERF, samples: samples(reads++) })
  const { page } = await open({ answers: { getPerf } })
  const request = page.getByRole('textbox', { name: 'What should Velmora do?' })
  const caret = () => request.evaluate(field => getComputedStyle(field).getPropertyValue('caret-animation'))
  const dock = page.locator('.perf-dock', { hasText: 'CPU 1%' })
  await dock.waitFor()
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 100))
  await page.clock.runFor(11_000)
  expect(await caret()).toBe('manual')
  const [drawn, soFar] = [await dock.innerHTML(), reads]
  for (const read of [1, 2]) {
    await page.clock.runFor(2_000)
    await expect.poll(() => reads).toBe(soFar + read)
  }
  expect(await dock.innerHTML()).toBe(drawn)
  await request.press('a')
  expect(await caret()).toBe('auto')
})

import { expect } from 'vitest'
import type { UpdateState } from '../../../src/shared/bridge/index.ts'
import { mayReload } from '../../testing/browser.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { TASKS } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'
import { BEFORE, OFFERED, sampleUpdates } from '../../testing/updates.ts'

const route = { view: 'settings', section: 'updates' } as const
const MIB = 2 ** 20
const checkedAt = '2026-12-30T08:00:00Z'
const AVAILABLE: UpdateState = { phase: 'available', ...OFFERED, reinstall: null, checkedAt }
const READY: UpdateState = { phase: 'ready', version: '0.2.0', notes: OFFERED.notes }

test('An update is found, fetched, can be cancelled, and is installed after a question', async ({ open }) => {
  const running = TASKS.filter(({ state }) => state === 'running' || state === 'planning').length
  let answerCheck = () => {}
  const { page, bridge, send } = await open({
    route,
    answers: {
      checkForUpdates: async () => {
        await new Promise<void>(resolve => (answerCheck = resolve))
        return sampleUpdates({ state: AVAILABLE })
      },
      setUpdateChannel: channel => sampleUpdates({ channel, state: { phase: 'checking' } }),
      downloadUpdate: () =>
        sampleUpdates({ state: { phase: 'downloading', version: '0.2.0', received: 0, total: 0 } }),
      cancelUpdateDownload: () => sampleUpdates({ state: AVAILABLE }),
      installUpdate: () => {
        throw new Error('The installer is gone.')
      },
    },
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const content = page.locator('.settings-content')
  await content.getByText('Velmora 0.1.0 is up to date.').waitFor()
  await button('Check now').click()
  // A check can take its time; the next one reads the other channel.
  await page.getByRole('radio', { name: 'Beta' }).click()
  await expect.poll(() => bridge.callsOf('setUpdateChannel')).toEqual([['beta']])
  answerCheck()
  await content.getByText('· stable · published ').waitFor()
  await button('Download 96 MB').click()
  await content.getByText('1 MB of 1 MB').waitFor()
  expect(await button('Check now').isDisabled()).toBe(true)
  const progress = page.getByRole('progressbar', { name: 'Update downloaded' })
  expect(await progress.getAttribute('aria-valuenow')).toBe('0')
  await button('Cancel').click()
  await button('Download 96 MB').waitFor()

  await send({ type: 'updates.status', status: sampleUpdates({ state: READY }) })
  const installs = content.getByRole('button', { name: 'Restart and update' })
  await installs.click()
  await content.getByText(`${running} running tasks are paused and can be resumed afterwards.`).waitFor()
  // Asked about one download, the user has not answered for the next.
  await send({ type: 'updates.status', status: sampleUpdates({ state: { phase: 'checking' } }) })
  await send({ type: 'updates.status', status: sampleUpdates({ state: READY }) })
  await installs.click()
  await button('Restart now').click()
  await page.getByRole('alert').getByText('The installer is gone.').waitFor()
  expect(bridge.callsOf('installUpdate')).toHaveLength(1)
})

test('The version before this one is fetched after a question, and a channel is chosen', async ({ open }) => {
  const status = sampleUpdates({ rollback: BEFORE })
  const { page, bridge } = await open({
    route,
    answers: {
      getUpdateStatus: () => status,
      setUpdateChannel: channel => ({ ...status, channel }),
      downloadUpdate: () => ({ ...status, state: { ...READY, version: BEFORE.version } }),
    },
  })
  await page.getByText('Faster search in long task lists. 94 MB, published ').waitFor()
  await page.getByRole('button', { name: 'Reinstall the previous version' }).click()
  await page.getByText('Nothing changes until then.').waitFor()
  await page.getByRole('button', { name: 'Download 0.0.9' }).click()
  await page.getByText('Velmora 0.0.9 is downloaded and verified').waitFor()
  await page.getByRole('radio', { name: 'Beta' }).click()
  await expect.poll(() => bridge.callsOf('setUpdateChannel')).toEqual([['beta']])
  expect(bridge.callsOf('downloadUpdate')).toEqual([['rollback']])
})

test('A newer interface waits for what is being written and isn’t kept', async ({ open }) => {
  const { page, bridge, send } = await open({
    route: { view: 'settings', section: 'model' },
    answers: { reloadUi: () => {} },
  })
  await page.getByText('Your own Anthropic key', { exact: true }).last().click()
  const field = page.getByLabel('Anthropic API key')
  await send({ type: 'ui.status', status: { build: 1, bridge: 4, source: 'bundled', pending: 202701010000 } })
  const chip = page.getByRole('button', { name: 'New look ready · Reload' })
  expect(await mayReload(page)).toBe(true)
  await field.fill('sk-ant-')
  expect(await mayReload(page)).toBe(false)
  await chip.click()
  expect(await lookAt(page, 'reload-question')).toEqual([])
  await page.getByRole('button', { name: 'Not now' }).click()
  expect(bridge.callsOf('reloadUi')).toHaveLength(0)
  await field.fill('')
  await chip.click()
  await expect.poll(() => bridge.callsOf('reloadUi')).toHaveLength(1)
})

test('The section is readable in every state and size', async ({ open }) => {
  const { page, send } = await open({ route, height: 800 })
  const states: Readonly<Record<string, Parameters<typeof sampleUpdates>[0]>> = {
    available: { state: AVAILABLE, rollback: BEFORE },
    downloading: { state: { phase: 'downloading', version: '0.2.0', received: 37 * MIB, total: 96 * MIB } },
    ready: { state: READY, rollback: BEFORE, notice: { kind: 'updated', from: '0.0.9', to: '0.1.0' } },
    error: {
      state: {
        phase: 'error',
        message: 'Could not reach the update server. Check your connection and try again.',
        retryable: true,
      },
      notice: { kind: 'not_installed', from: '0.1.0', to: '0.2.0', canRetry: true },
    },
    development: { state: READY, packaged: false, automatic: false, canInstall: false },
    nobody: { state: { phase: 'idle' }, isHosted: false, automatic: false },
  }
  const faults: string[] = []
  for (const [name, changes] of Object.entries(states)) {
    await send({ type: 'updates.status', status: sampleUpdates(changes) })
    if (name === 'ready') await page.getByRole('main').getByText('Restart and update').click()
    for (const [width, height] of [
      [1200, 800],
      [880, 600],
    ] as const) {
      await page.setViewportSize({ width, height })
      faults.push(...(await lookAt(page, `updates-${name}-${width}`)))
    }
  }
  // Where nobody offers any, there is nothing to press.
  await page.getByText('Updates aren’t available yet.').waitFor()
  expect(await page.getByRole('button', { name: 'Check now' }).count()).toBe(0)
  expect(faults).toEqual([])
})

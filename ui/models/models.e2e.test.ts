import { expect } from 'vitest'
import { NO_KEY } from '../testing/account.ts'
import type { AppOptions } from '../testing/app.ts'
import { isFocused, savePicture } from '../testing/browser.ts'
import { lookAt } from '../testing/lookAt.ts'
import { sampleDownload, sampleServer } from '../testing/models.ts'
import { BUSY_PERF, busyStatus, catalogStatus, FOLDER, licensedPlan } from '../testing/modelsPage.ts'
import { test as base } from '../testing/test.ts'

const test = base.extend('openModels', ({ open }) => async ({ answers, ...options }: AppOptions = {}) => {
  const ai = await busyStatus()
  const app = await open({
    ...options,
    route: { view: 'models' },
    answers: {
      getAiStatus: () => ai,
      getPerf: () => BUSY_PERF,
      getModelsFolder: () => FOLDER,
      planModelDownload: () => licensedPlan(ai),
      ...answers,
    },
  })
  await app.page.getByRole('heading', { name: 'Velmora Orvessa 4B' }).first().waitFor()
  return { ...app, ai }
})

test('keeps nobody out', async ({ openModels }) => {
  const { page } = await openModels()
  const faults = [...(await lookAt(page, 'models'))]
  await page.getByRole('button', { name: 'About Qwen3 8B', exact: true }).click()
  faults.push(...(await lookAt(page, 'models-details')))
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Get', exact: true }).last().click()
  await page.getByRole('checkbox').check()
  faults.push(...(await lookAt(page, 'models-download')))
  expect(faults).toEqual([])
})

test('fits a small window, in which only the middle of the download’s dialog scrolls', async ({
  openModels,
}) => {
  const { page } = await openModels({ width: 880, height: 600 })
  const main = page.getByRole('main')
  expect(await main.evaluate(view => view.scrollWidth - view.clientWidth)).toBe(0)
  for (const section of ['Featured', 'Running now', 'Performance', 'Model store', 'This computer']) {
    await page.getByRole('region', { name: section, exact: true }).evaluate(part => part.scrollIntoView())
    await savePicture(page, `models-small-${section.replace(' ', '-')}`)
  }
  await page.getByRole('button', { name: 'Get', exact: true }).last().click()
  const download = page.getByRole('button', { name: 'Download 1 GB' })
  expect(await download.evaluate(button => button.getBoundingClientRect().bottom)).toBeLessThan(600)
  await savePicture(page, 'models-small-download')
})

test('downloads only what was confirmed, with its licence accepted', async ({ openModels }) => {
  const { page, bridge, ai } = await openModels({
    answers: {
      startAiDownload: () => {
        throw new Error('There is not enough free disk space for this download.')
      },
    },
  })
  const card = page.getByRole('article').filter({ hasText: 'LFM3 1.7B' })
  const get = card.getByRole('button', { name: 'Get' })
  await get.click()
  const dialog = page.getByRole('dialog', { name: 'Get LFM3 1.7B?' })
  const download = dialog.getByRole('button', { name: 'Download 1 GB' })
  expect(await download.isDisabled()).toBe(true)
  await dialog.getByRole('checkbox').check()
  await download.click()
  await dialog.getByText('There is not enough free disk space for this download.').waitFor()

  bridge.answer({ startAiDownload: () => ai })
  await download.click()
  await dialog.waitFor({ state: 'detached' })
  expect(bridge.callsOf('planModelDownload')).toEqual([['lfm3-1.7b', 'q4_k_m']])
  expect(bridge.callsOf('startAiDownload')).toEqual([
    ['plan-1', true],
    ['plan-1', true],
  ])
  await expect.poll(() => get.evaluate(isFocused)).toBe(true)
})

test('only the topmost of details and download closes at Escape', async ({ openModels }) => {
  const { page } = await openModels({ answers: { startAiDownload: () => new Promise(() => {}) } })
  await page.getByRole('button', { name: 'About LFM3 1.7B' }).click()
  const details = page.getByRole('dialog', { name: 'LFM3 1.7B', exact: true })
  await details.getByRole('button', { name: 'Get' }).click()
  const download = page.getByRole('dialog', { name: 'Get LFM3 1.7B?' })
  // The button that was pressed can't keep the focus.
  await download.getByRole('checkbox').check()
  await download.getByRole('button', { name: 'Download 1 GB' }).click()
  await download.getByRole('button', { name: 'Starting…' }).waitFor()
  await page.keyboard.press('Escape')
  await download.waitFor({ state: 'detached' })
  expect(await details.isVisible()).toBe(true)
  await page.keyboard.press('Escape')
  await details.waitFor({ state: 'detached' })
})

test('answers a question, also when the first words come before the answer’s id', async ({ openModels }) => {
  let tell = (_: { chatId: string }) => {}
  const { page, bridge, send } = await openModels({
    answers: {
      tryModel: () =>
        new Promise(resolve => {
          tell = resolve
        }),
      cancelTry: () => undefined,
    },
  })
  const card = page.getByRole('article', { name: 'Qwen3 8B', exact: true })
  await card.getByLabel('Try it').fill(' What is a GPU? ')
  await page.keyboard.press('Enter')
  const piece = (content: string) => ({ t: 'delta', id: 'try_1', content }) as const
  await send({ type: 'ai.chat', chat: { t: 'delta', id: 'try_0', content: 'Another answer' } })
  await send({ type: 'ai.chat', chat: piece('A chip that does thousands of ') })
  tell({ chatId: 'try_1' })
  await card.getByText('A chip that does thousands of').waitFor()
  await send({ type: 'ai.chat', chat: piece('small calculations.') })
  await card.getByText('A chip that does thousands of small calculations.', { exact: true }).waitFor()
  await card.getByRole('button', { name: 'Stop' }).last().click()
  const usage = { promptTokens: 9, completionTokens: 14 }
  await send({ type: 'ai.chat', chat: { t: 'done', id: 'try_1', finish: 'stop', ms: 330, usage } })
  await card.getByText('14 tokens in 0.3 s (42.4 tok/s), on this computer.').waitFor()
  await savePicture(page, 'models-answer')
  expect(bridge.callsOf('tryModel')).toEqual([['What is a GPU?']])
  expect(bridge.callsOf('cancelTry')).toEqual([['try_1']])
})

test('a load keeps every other start waiting, and says why it failed', async ({ openModels }) => {
  let fail = (_: Error) => {}
  const idle = await catalogStatus()
  const { page, ai, send } = await openModels({
    answers: {
      loadModel: () =>
        new Promise((_, reject) => {
          fail = reject
        }),
      cancelAiDownload: () => ai,
    },
  })
  await send({ type: 'ai.status', status: { ...ai, server: sampleServer(), companions: [] } })
  const featured = page.getByRole('region', { name: 'Featured' })
  await featured.getByRole('button', { name: 'Run', exact: true }).click()
  // A download can still be stopped, and that doesn't end the wait.
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await send({ type: 'ai.status', status: { ...ai, server: sampleServer(), companions: [] } })
  expect(await featured.getByRole('button', { name: 'Starting…' }).isDisabled()).toBe(true)
  fail(new Error('A model is already loading. Wait for it to finish.'))
  const alert = page.getByRole('alert').filter({ hasText: 'A model is already loading.' })
  await alert.getByRole('button', { name: 'Dismiss' }).click()
  await alert.waitFor({ state: 'detached' })

  await send({ type: 'ai.status', status: idle })
  await page.getByText('No model is running. Get one from the store below').waitFor()
  // The engine comes with the model.
  await featured.getByRole('button', { name: /^Get it/ }).waitFor()
  expect(await featured.getByRole('button', { name: 'Install the AI engine' }).count()).toBe(0)
  await savePicture(page, 'models-first')
})

test('says why a model can’t be had where the user is: far down in the store, and in the details', async ({
  openModels,
}) => {
  const problem = 'This download could not be checked.'
  const { page } = await openModels({
    answers: {
      planModelDownload: () => {
        throw new Error(problem)
      },
    },
  })
  await page.getByRole('button', { name: 'Get', exact: true }).last().click()
  const top = await page.getByText(problem).evaluate(text => text.getBoundingClientRect().top)
  expect(top).toBeGreaterThan(0)

  await page.getByRole('button', { name: 'About LFM3 1.7B' }).click()
  const details = page.getByRole('dialog', { name: 'LFM3 1.7B', exact: true })
  expect(await page.getByText(problem).count()).toBe(0)
  await details.getByRole('button', { name: 'Get' }).click()
  await details.getByText(problem).waitFor()
})

test('offers for each download what can be done with it', async ({ openModels }) => {
  const { page, ai, send } = await openModels()
  const failure = { code: 'ECONNRESET', message: 'The connection failed (ECONNRESET).', retryable: true }
  const tasks = [
    sampleDownload({ key: 'a', label: 'Qwen3 4B Q5_K_M', phase: 'paused', bytes: 2 ** 30 }),
    sampleDownload({ key: 'b', label: 'Qwen3 14B Q4_K_M', phase: 'error', error: failure }),
    sampleDownload({
      key: 'c',
      label: 'gpt-oss 20B MXFP4',
      phase: 'error',
      error: { ...failure, retryable: false },
    }),
    sampleDownload({ key: 'd', label: 'Velmora Orvessa 4B Q4_K_M', modelId: 'velmora-orvessa-4b' }),
    sampleDownload({
      key: 'e',
      kind: 'runtime',
      modelId: null,
      label: 'llama.cpp b11960 (cuda)',
      phase: 'done',
    }),
  ]
  await send({ type: 'ai.status', status: { ...ai, tasks } })
  const downloads = page.getByRole('region', { name: 'Downloads' })
  await savePicture(page, 'models-downloads')
  const offers = await downloads
    .locator('.card')
    .evaluateAll(cards =>
      cards.map(card => [
        card.querySelector('h3')?.textContent,
        ...[...card.querySelectorAll('button')].map(button => button.textContent),
      ]),
    )
  expect(offers).toEqual([
    ['Qwen3 4B', 'Resume', 'Not now'],
    ['Qwen3 14B', 'Retry', 'Not now'],
    ['gpt-oss 20B', 'Not now'],
    ['Velmora Orvessa 4B', 'Cancel'],
    ['AI engine', 'Close'],
  ])
})

test('offers no downloads where no model can run, but the way to a key', async ({ openModels }) => {
  const { page, send } = await openModels({ answers: { getApiKeyStatus: () => NO_KEY } })
  const status = await catalogStatus({ os: 'linux', arch: 'arm64' })
  await send({ type: 'ai.status', status })
  await page.getByText('Running models on Linux is not available in Velmora yet.').waitFor()
  expect(await lookAt(page, 'models-unsupported')).toEqual([])
  expect(await page.getByRole('button', { name: /^(Get|Download|Resume)\b/ }).count()).toBe(0)
  await page.getByRole('main').getByRole('button', { name: 'Add your Anthropic key' }).click()
  await page.getByRole('heading', { name: 'Account and AI' }).waitFor()
})

test('tries a faster engine again by saying what it takes', async ({ openModels }) => {
  const idle = await catalogStatus()
  const { page, ai, send } = await openModels({
    answers: {
      retryRuntimeBuilds: () => idle,
      planRuntimeInstall: () => ({ ...licensedPlan(idle), kind: 'runtime', model: null, license: null }),
    },
  })
  if (!ai.runtime) throw new Error('The sample has an engine.')
  const failures = [{ backend: 'cuda', reason: 'no CUDA device', at: '2026-06-01T08:00:00.000Z' }] as const
  await send({ type: 'ai.status', status: { ...ai, runtime: { ...ai.runtime, failures } } })
  await page.getByRole('button', { name: 'Try the faster one again' }).click()
  await page.getByRole('dialog', { name: 'Install the AI engine?' }).waitFor()
})

test('moves the models to another drive only with room for them', async ({ openModels }) => {
  const { page, bridge, ai } = await openModels({
    answers: {
      chooseModelsFolder: () => ({
        path: 'E:\\Small',
        freeBytes: 4 * 2 ** 30,
        moveBytes: FOLDER.usedBytes,
        enoughToMove: false,
        same: false,
      }),
      applyModelsFolder: () => ai,
    },
  })
  const computer = page.getByRole('region', { name: 'This computer', exact: true })
  await computer.getByRole('button', { name: 'Change…' }).click()
  expect(await computer.getByRole('checkbox').isDisabled()).toBe(true)
  await savePicture(page, 'models-folder')
  await computer.getByRole('button', { name: 'Use this folder' }).click()
  await computer.getByRole('button', { name: 'Use the default' }).click()
  await computer.getByRole('checkbox').check()
  await computer.getByRole('button', { name: 'Move and use this folder' }).click()
  await computer.getByRole('checkbox').waitFor({ state: 'detached' })
  expect(bridge.callsOf('applyModelsFolder')).toEqual([
    [{ move: false, reset: false }],
    [{ move: true, reset: true }],
  ])
})

test('removes what earlier downloads left, at the second press', async ({ openModels }) => {
  let leftoverBytes = FOLDER.leftoverBytes
  const { page, ai, bridge } = await openModels({
    answers: { getModelsFolder: () => ({ ...FOLDER, leftoverBytes }) },
  })
  bridge.answer({
    removeModelLeftovers: () => {
      leftoverBytes = 0
      return ai
    },
  })
  const computer = page.getByRole('region', { name: 'This computer', exact: true })
  await computer.getByRole('button', { name: 'Remove' }).click()
  await computer.getByRole('button', { name: 'Remove 1.3 GB' }).click()
  await computer.getByText('1.3 GB').waitFor({ state: 'detached' })
})

test('checks a model’s file and removes it at the second press', async ({ openModels }) => {
  const { page, bridge, ai, send } = await openModels({ answers: { removeModel: () => ai } })
  await page.getByRole('button', { name: 'About Granite 4.2 3B' }).click()
  const details = page.getByRole('dialog')
  const choice = { modelId: 'granite-4.2-3b', variantId: 'q4_k_m' }
  await send({ type: 'ai.status', status: { ...ai, verifying: 'granite-4.2-3b:q4_k_m' } })
  await details.getByRole('button', { name: 'Checking…' }).waitFor()
  await send({ type: 'ai.status', status: { ...ai, lastVerify: { ...choice, ok: true, message: '' } } })
  await details.getByText('Checked: the file is intact.').waitFor()
  await details.getByRole('button', { name: 'Remove' }).click()
  expect(bridge.callsOf('removeModel')).toEqual([])
  await details.getByRole('button', { name: 'Remove 2.1 GB' }).click()
  await details.getByRole('button', { name: 'Remove', exact: true }).waitFor()
  expect(bridge.callsOf('removeModel')).toEqual([['granite-4.2-3b', 'q4_k_m']])
})

test('the own model can be removed only when its file is damaged', async ({ openModels }) => {
  const { page, ai, send } = await openModels()
  await page.getByRole('button', { name: 'About Velmora Orvessa 4B' }).click()
  const file = page.getByRole('dialog').getByRole('region', { name: 'On this computer' })
  await file.getByRole('button', { name: 'Check file' }).waitFor()
  const remove = file.getByRole('button', { name: 'Remove' })
  expect(await remove.count()).toBe(0)
  const message = 'Does not match: sha256 mismatch. Remove it and download it again.'
  const lastVerify = { modelId: 'velmora-orvessa-4b', variantId: 'q4_k_m', ok: false, message }
  await send({ type: 'ai.status', status: { ...ai, lastVerify } })
  await remove.waitFor()
})

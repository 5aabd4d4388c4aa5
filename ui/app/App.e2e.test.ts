import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Route } from '../../src/shared/route.ts'
import { openApp } from '../testing/app.ts'
import { HEADLINES, INVOICES, NOW, sampleApproval, sampleId } from '../testing/samples.ts'
import { taskDetail } from '../testing/taskDetails.ts'
import { test } from '../testing/test.ts'

const shownView = (page: Page) => page.locator('main').getAttribute('data-view')
const focusOf = (page: Page) =>
  page.evaluate(() => document.activeElement?.getAttribute('data-nav') ?? document.activeElement?.tagName)

test('The keyboard reaches every place, and the focus follows', async ({ open }) => {
  const { page } = await open()
  const press = (keys: string) => page.keyboard.press(keys)
  const palette = page.getByRole('dialog', { name: 'Command palette' })
  const sheet = page.getByRole('dialog', { name: 'Keyboard shortcuts' })

  await press('Control+2')
  expect([await shownView(page), await page.title()]).toEqual(['needs', 'Needs you · Activity — Velmora'])
  expect(await focusOf(page)).toBe('H1')
  await press('Control+,')
  expect(await page.title()).toBe('General · Settings — Velmora')
  await press('Control+Shift+K')
  await press('Control+Alt+K')
  expect(await palette.count()).toBe(0)

  // One dialog replaces the other, and the focus still finds its way back to where the first one took it.
  await page.locator('[data-nav="models"]').focus()
  await press('?')
  await sheet.waitFor()
  await press('Control+k')
  expect(await sheet.count()).toBe(0)
  await press('Control+1')
  expect(await shownView(page)).toBe('settings')
  await page.keyboard.type('keyboard sh')
  await press('Enter')
  await sheet.waitFor()
  await press('Escape')
  expect(await focusOf(page)).toBe('models')

  await page.locator('body').dispatchEvent('keydown', { key: 'κ', code: 'KeyK', ctrlKey: true })
  await palette.waitFor()
  await press('Escape')

  await press('Control+b')
  await page.reload()
  await page.getByRole('button', { name: 'Expand the sidebar' }).waitFor()
})

test('Escape leaves a field first, then the task for where the first one was opened', async ({ open }) => {
  const { page, go } = await open()
  await go({ view: 'done' })
  await go({ view: 'task', taskId: INVOICES.id })
  await go({ view: 'task', taskId: HEADLINES.id })
  await page.evaluate(() => {
    const field = document.createElement('input')
    document.querySelector('main')?.append(field)
    field.focus()
  })
  await page.keyboard.type('?')
  expect(await page.getByRole('dialog').count()).toBe(0)
  await page.keyboard.press('Escape')
  expect([await shownView(page), await focusOf(page)]).toEqual(['task', 'BODY'])
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  expect(await shownView(page)).toBe('done')
})

test('Screens keep their state within a group of views, and the code view keeps it for good', async ({
  open,
}) => {
  const { page, go } = await open({ route: { view: 'code' } })
  const mark = () =>
    page.evaluate(() => {
      for (const host of document.querySelectorAll<HTMLElement>('.screen, .code-host'))
        host.dataset.seen = 'yes'
    })
  await mark()
  await go({ view: 'now' })
  expect(await page.locator('h1:focus').textContent()).toBe('Activity')
  await mark()
  await go({ view: 'needs' })
  expect(await page.locator('.screen').getAttribute('data-seen')).toBe('yes')
  await go({ view: 'schedules' })
  expect(await page.locator('.screen').getAttribute('data-seen')).toBeNull()
  await go({ view: 'code' })
  expect(await page.locator('.code-host').getAttribute('data-seen')).toBe('yes')
})

test('A page that stays open for days keeps telling the time of day and the day right', async ({ open }) => {
  const { page, go } = await open()
  await page.getByRole('heading', { name: 'Good morning.' }).waitFor()
  await page.clock.fastForward('05:00:00')
  await page.getByRole('heading', { name: 'Good afternoon.' }).waitFor()

  const shown = (text: string) => page.getByRole('main').getByText(text).first().waitFor()
  const places: readonly Route[] = [{ view: 'now' }, { view: 'done' }, { view: 'task', taskId: INVOICES.id }]
  for (const place of places) {
    await page.clock.setSystemTime(NOW)
    await go(place)
    await shown('Today 09:')
    await page.clock.fastForward('24:00:00')
    await shown('Yesterday 09:')
  }
})

test('A start that fails says why, and a hidden page still reports that it has drawn', async ({
  prepare,
}) => {
  const page = await prepare()
  // Nobody sees this page, so the browser gives it no frames.
  await page.addInitScript(() => {
    Object.defineProperty(document, 'hidden', { get: () => true })
    window.requestAnimationFrame = () => 0
  })
  const answers = {
    getSettings: () => {
      throw new Error('The settings could not be read.')
    },
  }
  const { bridge } = await openApp(page, { answers, fails: true })
  await page.getByRole('status').getByText('The settings could not be read.').waitFor()
  await expect.poll(() => bridge.callsOf('uiReady')).toHaveLength(1)
})

test('A screen reader is told of an answer and of a question, while the keyboard stays where it is', async ({
  open,
}) => {
  const { page, send } = await open()
  const live = page.locator('[aria-live=polite].hidden-text')
  await page.keyboard.type('Next')
  const result = {
    summary: 'There are **nine** headlines.',
    verification: 'unverified',
    evidence: [],
  } as const
  await send({ type: 'task.updated', task: { ...HEADLINES, state: 'completed', result } })
  await expect.poll(() => live.innerText()).toBe('Velmora has answered: There are nine headlines.')
  await send({ type: 'approval.updated', approval: sampleApproval({ id: sampleId('apr', 9) }) })
  await expect
    .poll(() => live.innerText())
    .toContain('Velmora needs your approval: Delete 2 duplicate invoices')
  await page.keyboard.type(' one')
  expect(await page.getByRole('textbox', { name: 'What should Velmora do?' }).inputValue()).toBe('Next one')
})

test('Pointing at a text that is cut tells all of it', async ({ open }) => {
  const title = 'Compare the phone contracts of this year. '.repeat(5).trim()
  const { page } = await open({
    route: { view: 'task', taskId: HEADLINES.id },
    answers: { getTaskDetail: () => taskDetail({ ...HEADLINES, title }, []) },
  })
  const heading = page.getByRole('heading', { level: 1 })
  await heading.hover()
  expect(await heading.getAttribute('title')).toBe(title)
  await page.getByRole('button', { name: 'Pause', exact: true }).hover()
  expect(await page.locator(`[title="${title}"]`).count()).toBe(0)
})

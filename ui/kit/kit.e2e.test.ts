import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect } from 'vitest'
import { addressOf, isFocused, type PageOptions } from '../testing/browser.ts'
import { lookAt } from '../testing/lookAt.ts'
import { buildPages } from '../testing/pages.ts'
import { test as pageTest } from '../testing/test.ts'

const near = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The gallery, under the policy that the application's own page states. */
const test = pageTest
  .extend('pages', { scope: 'file' }, async () => {
    const [policy = ''] = /<meta\s+http-equiv[^>]+>/.exec(readFileSync(near('../index.html'), 'utf8')) ?? []
    const files = new Map(await buildPages(near('gallery.html')))
    const gallery = files.get('/kit/gallery.html')
    if (!gallery) throw new Error('The gallery was not built.')
    return files.set('/kit/gallery.html', {
      ...gallery,
      body: String(gallery.body).replace('<head>', `<head>${policy}`),
    })
  })
  .extend('show', ({ prepare }) => async (options?: PageOptions) => {
    const page = await prepare(options)
    await page.goto(addressOf('kit/gallery.html'))
    await page.locator('.gallery').waitFor()
    return page
  })

test('one key press chooses and moves within a segmented control', async ({ show }) => {
  const page = await show()
  const option = (name: string) => page.getByRole('radio', { name, exact: true })
  const chosen = () =>
    page.getByRole('radiogroup', { name: 'How it works' }).locator('[aria-checked=true]').textContent()
  await option('Suggest').click()
  await page.keyboard.press('ArrowLeft')
  expect(await chosen()).toBe('Trusted')
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowDown')
  expect(await chosen()).toBe('Suggest')
  expect(await option('Suggest').evaluate(isFocused)).toBe(true)
})

test('an amount is taken over on Enter, cut to its limit, or put back', async ({ show }) => {
  const page = await show()
  const field = page.getByLabel('Limit')
  await field.fill('2,5')
  await field.press('Enter')
  expect(await field.inputValue()).toBe('2.50')
  await field.fill('two')
  expect(await field.getAttribute('aria-invalid')).toBe('true')
  await field.blur()
  expect(await field.inputValue()).toBe('2.50')
  expect(await field.getAttribute('aria-invalid')).toBe('false')
  await field.fill('250')
  expect(await field.getAttribute('aria-invalid')).toBe('true')
  await field.blur()
  expect(await field.inputValue()).toBe('100.00')
  await page.getByText('$100.00 is the most.').waitFor()
})

test('a dialog keeps the focus and gives it back', async ({ show }) => {
  const page = await show()
  const focused = () => page.evaluate(() => document.activeElement?.textContent)
  const opener = page.getByRole('button', { name: 'Open a dialog' })
  await opener.focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Shift+Tab')
  expect(await focused()).toBe('Download')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('Close Esc')

  await page.mouse.click(5, 5)
  expect(await page.getByRole('dialog').count()).toBe(0)
  expect(await focused()).toBe('Open a dialog')
})

test('a chart tells the values under the pointer', async ({ show }) => {
  const page = await show()
  const plot = page.getByRole('img', { name: /^Processor: \d+%, Graphics card/ })
  const values = page.locator('[role="status"]:not(.notice)')
  const box = await plot.boundingBox()
  if (!box) throw new Error('The plot is not shown.')
  await plot.hover({ position: { x: box.width - 1, y: 20 } })
  expect(await values.textContent()).toMatch(/^nowProcessor/)
  await plot.hover({ position: { x: 1, y: 20 } })
  expect(await values.textContent()).toMatch(/^118 s agoProcessor \d+%Graphics card —/)
  await page.mouse.move(0, 0)
  expect(await values.count()).toBe(0)
})

test('nothing repeats when people ask for less motion', async ({ show }) => {
  const page = await show({ reducedMotion: true })
  expect(await page.evaluate(() => document.getAnimations().length)).toBe(0)
})

test('everyone can read and use the widgets', async ({ show }) => {
  const page = await show({ width: 1600, height: 1900, reducedMotion: true })
  expect(await lookAt(page, 'kit')).toEqual([])
})

import { expect } from 'vitest'
import { openApp } from '../testing/app.ts'
import { preparePage } from '../testing/browser.ts'
import { test } from '../testing/test.ts'

const API_SCREEN = /ApiPage.*\.js$/
const SETTINGS_SCREEN = /SettingsPage.*\.js$/

test('A screen that is still being fetched leaves the last one in its place, and the latest choice wins', async ({
  prepare,
}) => {
  const page = await prepare()
  let release = () => {}
  const held = new Promise<void>(resolve => {
    release = resolve
  })
  await page.route(API_SCREEN, async route => {
    await held
    await route.fallback()
  })
  const { go } = await openApp(page, { fails: true })
  const heading = () => page.locator('main h1').textContent()
  const home = await heading()
  await go({ view: 'api' })
  await page.waitForTimeout(300)
  expect([await heading(), await page.title()]).toEqual([home, 'Velmora'])
  await go({ view: 'settings' })
  await expect.poll(heading).toBe('General')
  release()
  await page.waitForTimeout(300)
  expect(await heading()).toBe('General')
  await go({ view: 'api' })
  await page.locator('h1:focus', { hasText: 'API' }).waitFor()
})

test('A screen that can’t be fetched says so, and can be tried again', async ({ browser, pages }) => {
  const { page } = await preparePage(browser, pages)
  for (const screen of [API_SCREEN, SETTINGS_SCREEN])
    await page.route(screen, route => route.fulfill({ status: 404 }))
  const { go } = await openApp(page, { fails: true })
  const failure = page.getByRole('heading', { name: 'This page could not be shown.' })
  const again = page.getByRole('button', { name: 'Try again' })
  const screen = page.getByRole('heading', { name: 'API', exact: true })
  await go({ view: 'api' })
  await failure.waitFor()
  await again.click()
  await page.waitForTimeout(300)
  expect(await failure.count()).toBe(1)

  await page.unroute(API_SCREEN)
  await again.click()
  await screen.waitFor()
  expect(await failure.count()).toBe(0)

  // Another section of the same screen is tried by itself.
  await go({ view: 'connections' })
  await failure.waitFor()
  await page.unroute(SETTINGS_SCREEN)
  await go({ view: 'schedules' })
  await page.getByRole('heading', { name: 'Schedules', exact: true }).waitFor()
  await page.context().close()
})

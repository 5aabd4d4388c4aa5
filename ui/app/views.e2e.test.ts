import { expect } from 'vitest'
import { type Route, VIEWS } from '../../src/shared/route.ts'
import { SETTINGS_SECTIONS, settingsRoute } from '../manage/settings/settingsSections.ts'
import { lookAt } from '../testing/lookAt.ts'
import { INVOICES } from '../testing/samples.ts'
import { test } from '../testing/test.ts'
import { documentTitle, routeKey } from './routes.ts'

/** Every view and every section of the settings, some of which are both. */
const PLACES = new Map(
  [
    ...VIEWS.map(view => (view === 'task' ? { view, taskId: INVOICES.id } : { view })),
    ...SETTINGS_SECTIONS.map(({ id }) => settingsRoute(id)),
  ].map((route: Route) => [routeKey(route), route]),
)

test('Every view can be read and used by everybody', async ({ open }) => {
  const { page, go } = await open()
  const loading = page.locator('.skeleton').or(page.getByText('Loading…'))
  const faults: string[] = []
  for (const route of PLACES.values()) {
    await go(route)
    await expect.poll(() => page.title()).toBe(documentTitle(route))
    await expect.poll(() => loading.count()).toBe(0)
    faults.push(...(await lookAt(page, [route.view, route.section].filter(Boolean).join('-'))))
  }
  expect(faults).toEqual([])
})

test('Every view fits into the usual window at 200 %', async ({ open }) => {
  const { page, go } = await open({ width: 600, height: 400 })
  const cut: string[] = []
  for (const route of PLACES.values()) {
    await go(route)
    await expect.poll(() => page.title()).toBe(documentTitle(route))
    await expect.poll(() => page.locator('.skeleton').count()).toBe(0)
    if (await page.locator('main').evaluate(main => main.scrollWidth > main.clientWidth))
      cut.push(routeKey(route))
  }
  expect(cut).toEqual([])
})

import { expect } from 'vitest'
import { type Route, VIEWS } from '../../src/shared/route.ts'
import { accessibilityFaults } from '../testing/axe.ts'
import { INVOICES } from '../testing/samples.ts'
import { test } from '../testing/test.ts'

const ROUTES: readonly Route[] = VIEWS.map(view =>
  view === 'task' ? { view, taskId: INVOICES.id } : { view },
)

for (const scheme of ['light', 'dark'] as const) {
  test(`Every view can be read and used by everybody, ${scheme}`, async ({ open }) => {
    const app = await open({ scheme })
    const faults: Record<string, readonly string[]> = {}
    for (const route of ROUTES) {
      await app.go(route)
      await app.page.locator(`[data-view="${route.view}"] h1:visible`).first().waitFor()
      const found = await accessibilityFaults(app.page)
      if (found.length > 0) faults[route.view] = found
      await app.picture(`${route.view}-${scheme}`)
    }
    expect(faults).toEqual({})
  })
}

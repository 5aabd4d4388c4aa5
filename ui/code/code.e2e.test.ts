import { describe, expect } from 'vitest'
import { CodeProject, FERRY_TIMES, LOCAL_MODEL } from '../testing/codeProject.ts'
import { lookAt } from '../testing/lookAt.ts'
import { LOADED_AI, PERF } from '../testing/models.ts'
import { test } from '../testing/test.ts'

const CODE = { view: 'code' } as const

describe('pictures', () => {
  test('an open project', async ({ open }) => {
    const project = new CodeProject(FERRY_TIMES, {
      chat: () => ({ chatId: 'cc_0000000000000001' }),
      run: () => ({ runId: 'r1' }),
      complete: () => ({ text: 'trips.reduce((sum, trip) => sum + fare(trip), 0)' }),
    })
    const { page, send } = await open({ route: CODE, answers: project.answers })
    await page.getByRole('button', { name: 'Collapse the sidebar' }).click()
    await page.getByRole('button', { name: 'src', exact: true }).click()
    await page.getByRole('button', { name: 'test', exact: true }).click()
    for (const name of ['night.ts', 'fare.test.ts', 'server.ts', 'fare.ts'])
      await page.locator('.tree').getByRole('button', { name, exact: true }).click()
    await page.locator('.cm-content').waitFor()
    expect(await lookAt(page, 'code')).toEqual([])
  })
})

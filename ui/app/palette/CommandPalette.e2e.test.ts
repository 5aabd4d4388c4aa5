import { expect } from 'vitest'
import { isFocused } from '../../testing/browser.ts'
import { REMOTE_OFF, REMOTE_ONLINE } from '../../testing/devices.ts'
import { minutesAgo } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'

test('The palette finds, chooses and runs everything from its field', async ({ open }) => {
  const { page, bridge } = await open({
    answers: {
      stopAll: () => {
        throw new Error('The engine is not ready.')
      },
    },
  })
  const press = (keys: string) => page.keyboard.press(keys)
  const options = page.getByRole('option')
  const selected = () => page.getByRole('option', { selected: true }).locator('span').first().textContent()
  const footer = page.getByRole('dialog').getByRole('status')

  await press('Control+k')
  // Without a search, single settings are left out.
  await press('ArrowUp')
  expect(await selected()).toBe('Settings: About')
  await press('ArrowDown')
  expect(await selected()).toBe('New task')

  // The list scrolls below the resting pointer, which must not choose.
  const box = await page.getByRole('listbox').boundingBox()
  if (box) await page.mouse.move(box.x + 40, box.y + box.height - 30)
  await press('PageDown')
  await page.waitForTimeout(200)
  expect(await selected()).toBe('Settings: About')

  await footer.click()
  await page.keyboard.type('stop all')
  await press('Enter')
  await expect.poll(() => footer.textContent()).toBe('The engine is not ready.')
  expect(bridge.callsOf('stopAll')).toHaveLength(1)
  await page.getByRole('combobox').fill('pause activity')
  await press('Enter')
  expect(await footer.textContent()).toBe('Observation is off, so there is nothing to pause.')
  await page.getByRole('combobox').fill('  zzz ')
  await page.getByText('No command, setting or conversation matches “zzz”.').waitFor()
  await press('Enter')

  // By a word of a request; commands that only have its letters somewhere are no answer.
  await page.getByRole('combobox').fill('landlord')
  await expect.poll(() => options.allInnerTexts()).toEqual(['Draft a reply to the landlord'])
  // By one of its answer.
  await page.getByRole('combobox').fill('lisbon 014')
  await expect.poll(() => options.allInnerTexts()).toEqual([expect.stringContaining('photos')])

  await page.getByRole('combobox').fill('budget')
  await options.first().click()
  expect(await page.getByRole('dialog').count()).toBe(0)
  expect(await page.title()).toBe('Autonomy & budgets · Settings — Velmora')
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.ariaLabel))
    .toBe('Default budget per task')
})

test('A setting is brought into view when its section has drawn it, or its stand-in when it never does', async ({
  open,
}) => {
  let status = REMOTE_OFF
  const { page, bridge, send } = await open({
    answers: {
      getRemoteStatus: () => status,
      startPairing: () => ({ code: 'one-time-code', expiresAt: minutesAgo(-5), copied: true }),
    },
  })
  const pair = async () => {
    await page.keyboard.press('Control+k')
    await page.keyboard.type('pair a device')
    await page.keyboard.press('Enter')
  }
  const relay = page.locator('[data-anchor="relay"]')
  await pair()
  await expect.poll(() => relay.getAttribute('data-flash')).toBe('')
  expect(await relay.getByRole('textbox').evaluate(isFocused)).toBe(true)
  await expect.poll(() => relay.getAttribute('data-flash')).toBeNull()

  status = REMOTE_ONLINE
  await send({ type: 'devices.changed' })
  await pair()
  await expect.poll(() => page.getByLabel('Pairing code').count()).toBe(1)
  expect(bridge.callsOf('startPairing')).toHaveLength(1)
})

test('What loads above a setting does not push it out of view', async ({ open }) => {
  const getRemoteStatus = async () => {
    await new Promise(resolve => setTimeout(resolve, 500))
    return REMOTE_ONLINE
  }
  const { page } = await open({ answers: { getRemoteStatus } })
  await page.keyboard.press('Control+k')
  await page.keyboard.type('paired devices')
  await page.keyboard.press('Enter')
  await page.getByRole('article', { name: 'Remote control' }).waitFor()
  const top = () => page.locator('[data-anchor="devices"]').evaluate(list => list.getBoundingClientRect().top)
  await expect.poll(top).toBeLessThan(500)
})

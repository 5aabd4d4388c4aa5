import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { isFocused } from '../testing/browser.ts'
import { HEADLINES, INVOICES, sampleTask } from '../testing/samples.ts'
import { test } from '../testing/test.ts'

/** Presses a key and keeps it down until it has repeated itself a few times. */
async function hold(page: Page, key: string): Promise<void> {
  for (let times = 0; times < 6; times++) {
    await page.keyboard.down(key)
    await page.waitForTimeout(60)
  }
  await page.keyboard.up(key)
}

const request = (page: Page) => page.getByRole('textbox', { name: 'What should Velmora do?' })

test('A second Enter before the page shows the first one’s task starts no other', async ({ open }) => {
  const { page, bridge } = await open({ answers: { createTask: () => sampleTask({ state: 'queued' }) } })
  await request(page).fill('Count the photos')
  await page.evaluate(() => {
    const { createTask } = velmora
    velmora.createTask = async input => {
      const task = await createTask(input)
      pressSoon(20)
      return task
    }
    /** After the answer has been taken in, and before the browser does anything else. */
    function pressSoon(turns: number): void {
      if (turns > 0) queueMicrotask(() => pressSoon(turns - 1))
      else {
        const press = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
        document.getElementById('command')?.dispatchEvent(press)
      }
    }
  })
  await page.keyboard.press('Enter')
  await page.locator('[data-view="task"]').waitFor()
  expect(bridge.callsOf('createTask')).toHaveLength(1)
})

test.for(['Enter', 'Space'])(
  'After "Stop all", %s turns automation on only from its button',
  async (key, { open }) => {
    const { page, bridge, send } = await open()
    await page.getByRole('button', { name: 'Stop all' }).focus()
    await page.keyboard.press(key)
    await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
    await expect
      .poll(() => page.getByRole('group', { name: 'Automation is off' }).evaluate(isFocused))
      .toBe(true)
    for (const _ of [1, 2, 3]) {
      await page.keyboard.press(key)
      await page.clock.runFor(500)
    }
    expect(bridge.callsOf('setAutomationEnabled')).toEqual([])
    await page.keyboard.press('Tab')
    await page.keyboard.press('Tab')
    await page.keyboard.press(key)
    await expect.poll(() => bridge.callsOf('setAutomationEnabled')).toEqual([[true]])
  },
)

test('A key that is held down does nothing more after the focus has moved', async ({ open }) => {
  const paused = { ...HEADLINES, state: 'paused' } as const
  const { page, bridge, go } = await open({
    answers: { pauseTask: () => paused, resumeTask: () => HEADLINES },
    route: { view: 'task', taskId: HEADLINES.id },
  })
  await page.getByRole('button', { name: 'Pause', exact: true }).focus()
  await hold(page, 'Enter')
  expect([bridge.callsOf('pauseTask').length, bridge.callsOf('resumeTask').length]).toEqual([1, 0])

  await go({ view: 'done' })
  await go({ view: 'task', taskId: INVOICES.id })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('By month')
  await hold(page, 'Escape')
  expect(await reply.inputValue()).toBe('By month')

  await go({ view: 'home' })
  await request(page).fill('Delete everything')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('new task')
  await hold(page, 'Enter')
  expect(bridge.callsOf('createTask')).toEqual([])

  await page.keyboard.press('Control+k')
  await page.keyboard.type('keep running when')
  await hold(page, 'Enter')
  await expect.poll(() => page.getByRole('switch').first().evaluate(isFocused)).toBe(true)
  expect(bridge.callsOf('updateSettings')).toEqual([])
})

test('The stop shortcut works in this window whatever has the focus', async ({ open }) => {
  const { page, bridge } = await open()
  await page.keyboard.press('Control+k')
  await page.keyboard.press('Control+Alt+Escape')
  await expect.poll(() => bridge.callsOf('stopAll')).toHaveLength(1)
  bridge.answer({
    stopAll: () => {
      throw new Error('Velmora could not stop everything.')
    },
  })
  await page.keyboard.press('Control+Alt+Escape')
  await page.getByRole('alert').getByText('Velmora could not stop everything.').waitFor()
})

import { expect } from 'vitest'
import type { IndicatorState } from '../../src/shared/indicator.ts'
import { addressOf, savePicture } from '../testing/browser.ts'
import { test } from '../testing/test.ts'

test('The strip names the task, takes clicks only over Stop, and stops once at a time', async ({
  prepare,
}) => {
  const page = await prepare({ width: 600, height: 46 })
  const requests: unknown[] = []
  let finishStop = () => {}
  await page.exposeFunction('interactive', (on: boolean) => void requests.push(on))
  await page.exposeFunction('askToStop', () => {
    requests.push('stop')
    return new Promise<void>(resolve => {
      finishStop = resolve
    })
  })
  await page.addInitScript(() => {
    Reflect.set(window, 'indicator', {
      stop: Reflect.get(window, 'askToStop'),
      setInteractive: Reflect.get(window, 'interactive'),
      onState: (listener: (state: unknown) => void) => Reflect.set(window, 'show', listener),
    })
  })
  await page.goto(addressOf('indicator.html'))
  const show = (state: IndicatorState) => page.evaluate(sent => Reflect.get(window, 'show')(sent), state)
  const shortcut = page.getByTitle('Stops all automation')
  const stop = page.getByRole('button', { name: 'Stop' })

  expect(await shortcut.textContent()).toBe('Ctrl+Alt+Esc')
  await show({ title: 'Sort the invoices in Downloads by date', shortcut: null })
  expect(await page.getByRole('status').textContent()).toContain(
    'Velmora is using your mouse and keyboard — Sort the invoices in Downloads by date',
  )
  expect(await shortcut.isVisible()).toBe(false)
  await show({ title: 'Sort the invoices in Downloads by date', shortcut: 'Ctrl+Shift+S' })
  expect(await shortcut.textContent()).toBe('Ctrl+Shift+S')
  await savePicture(page, 'indicator')

  await stop.click()
  expect(await stop.isDisabled()).toBe(true)
  await page.mouse.move(5, 5)
  await expect.poll(() => requests).toEqual([true, 'stop', false])
  finishStop()
  await expect.poll(() => stop.isEnabled()).toBe(true)
})

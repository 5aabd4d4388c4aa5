import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { untilKeysAreHeard } from '../../../../test/support/untilKeysAreHeard.ts'
import { createPlatform } from '../createPlatform.ts'
import type { Platform, Question } from '../platform.ts'
import { BrowserWindow } from '../windows/BrowserWindow.ts'

let desktop: Desktop
let platform: Platform

beforeAll(async () => {
  desktop = await startDesktop()
  vi.stubEnv('HOME', desktop.home)
  for (const name of ['data', 'Work <1>']) mkdirSync(join(desktop.home, name))
  writeFileSync(join(desktop.home, 'Work <1>', 'tool.exe'), '')
  platform = createPlatform(desktop.env)
  platform.host.useDataDir(join(desktop.home, 'data'))
  expect(await platform.host.claimSingle()).toBe(true)
})
afterAll(() => desktop.stop())

/** Every box that was opened, the latest last. */
const shown = vi.spyOn(BrowserWindow.prototype, 'show')

function inBox(script: string): Promise<unknown> {
  const box = shown.mock.contexts.at(-1)
  if (!(box instanceof BrowserWindow)) throw new Error('There is no box yet.')
  return box.page.run(script)
}

/** Presses keys in the box with this title, or types texts like "type:New". */
async function press(title: string, ...inputs: readonly string[]): Promise<void> {
  await untilKeysAreHeard(desktop, title, inBox)
  for (const input of inputs) {
    const keys = input.startsWith('type:') ? ['type', input.slice('type:'.length)] : ['key', input]
    execFileSync('xdotool', keys, { env: desktop.env })
  }
}

/** Goes back to a button and presses it. On the way round, the browser itself has the focus for a moment. */
async function pressButton(title: string, name: string): Promise<void> {
  const focused = () => inBox('document.activeElement.outerHTML')
  for (let now = await focused(); !String(now).includes(name); now = await focused()) {
    await press(title, 'shift+Tab')
    await expect.poll(focused).not.toBe(now)
  }
  await press(title, 'space')
}

const question: Question = {
  type: 'question',
  title: 'Velmora',
  message: 'Quit <b>now</b>?',
  detail: '',
  buttons: ['Quit', 'Keep running', 'Cancel'],
  default: 1,
  cancel: 2,
}

test.each([
  { keys: ['Return'], answer: 1 },
  { keys: ['shift+Tab', 'space'], answer: 0 },
  { keys: ['Escape'], answer: 2 },
  { keys: ['alt+F4'], answer: 2 },
])('the keys $keys answer a question with button $answer', async ({ keys, answer }) => {
  // The window of the last question may still be closing.
  const title = `Question ${keys}`
  const answered = platform.dialogs.ask({ ...question, title })
  await press(title, ...keys)
  expect(await answered).toBe(answer)
})

test('the folder that is shown can be chosen', async () => {
  const chosen = platform.dialogs.pickFolder({ title: 'A folder', mayCreate: true })
  await press('A folder')
  await pressButton('A folder', 'Choose this folder')
  expect(await chosen).toBe(desktop.home)
})

test('a typed folder is chosen without Enter, and made when it is new', async () => {
  const title = 'A typed folder'
  const chosen = platform.dialogs.pickFolder({ title, mayCreate: true })
  await press(title, 'type:~/Work <1>')
  await pressButton(title, 'New folder')
  await expect.poll(() => inBox('document.activeElement.name')).toBe('create')
  await press(title, 'type:2027', 'Tab', 'Tab', 'Tab', 'space')
  expect(await chosen).toBe(join(desktop.home, 'Work <1>', '2027'))
})

test('who types a folder and presses Enter goes on by keyboard, whether it is there or not', async () => {
  const title = 'A folder by keyboard'
  const focused = () => inBox('document.activeElement.name || document.activeElement.textContent')
  const chosen = platform.dialogs.pickFolder({ title, mayCreate: true })
  await press(title, 'End', 'type:/Nowhere', 'Return')
  await expect.poll(() => inBox('document.querySelector("[role=alert]").textContent')).not.toBe('')
  expect(await focused()).toBe('open')
  await press(title, 'ctrl+a', 'type:~/Work <1>', 'Return')
  await expect.poll(focused).toBe('Choose this folder')
  await press(title, 'Return')
  expect(await chosen).toBe(join(desktop.home, 'Work <1>'))
})

test('a file can be chosen by its path', async () => {
  const filter = { name: 'Programs', extensions: ['exe'] }
  const chosen = platform.dialogs.pickFile({ title: 'A program', filter })
  await press('A program', 'type:~/Work <1>/tool.exe', 'Return')
  expect(await chosen).toBe(join(desktop.home, 'Work <1>', 'tool.exe'))
})

test('a text arrives on the clipboard', async () => {
  await platform.clipboard.writeText('pair "this" é\n✓')
  const text = execFileSync('xclip', ['-selection', 'clipboard', '-o'], { env: desktop.env, timeout: 30_000 })
  expect(text.toString()).toBe('pair "this" é\n✓')
})

test('a question that ends with the browser is cancelled', async () => {
  const answered = platform.dialogs.ask({ ...question, title: 'Lost' })
  await press('Lost')
  const browser = execFileSync('pgrep', ['-of', `${desktop.home}.*remote-debugging-pipe`])
  process.kill(Number(browser), 'SIGKILL')
  expect(await answered).toBe(2)
})

import { Scheduler } from '@velmora/core'
import { messageOf } from '@velmora/ground'
import { createPlatform, type Page, type Platform } from '@velmora/platform'
import { DOWNLOAD_ORIGIN } from '@velmora/updates'
import { BrowserWindow } from '../../../packages/platform/src/windows/BrowserWindow.ts'
import { launch } from '../start/launch.ts'

/** A script for the application's page, sent by the process that started it. */
export interface PageOrder {
  readonly id: number
  readonly script: string
  /** For the page of the question that was shown last, in place of the application's. */
  readonly inQuestion: boolean
}

export interface PageAnswer {
  readonly id: number
  readonly value?: unknown
  readonly error?: string
}

/** The whole application, as `main.ts` starts it, with a page that the parent process can look at and use. */
const system = createPlatform()
let page: Page | undefined
let question: Page | undefined
const { show } = BrowserWindow.prototype
BrowserWindow.prototype.show = function (focus) {
  if (this.page !== page) question = this.page
  show.call(this, focus)
}
const platform: Platform = {
  ...system,
  createWindow(options) {
    const window = system.createWindow(options)
    if (options.frame === 'overlay') page = window.page
    return window
  },
}

// This computer's clock is right from the start.
const { start } = Scheduler.prototype
Scheduler.prototype.start = function () {
  start.call(this)
  this.trustClock()
}

process.on('message', async ({ id, script, inQuestion }: PageOrder) => {
  const answer = (rest: Omit<PageAnswer, 'id'>) => process.send?.({ id, ...rest } satisfies PageAnswer)
  try {
    const asked = inQuestion ? question : page
    if (!asked) throw new Error('There is no window yet.')
    answer({ value: await asked.run(script) })
  } catch (error) {
    answer({ error: messageOf(error) })
  }
})

// Nobody else would end it.
process.on('disconnect', () => process.kill(process.pid, 'SIGTERM'))

/** Where stand-ins for Anthropic's service and the download host answer; the real ones are never asked. */
const { VELMORA_TEST_ANTHROPIC, VELMORA_TEST_DOWNLOADS } = process.env
const nobody = 'http://127.0.0.1:9'
const { fetch } = globalThis
globalThis.fetch = (input, init) => {
  if (typeof input !== 'string') return fetch(input, init)
  const address = input
    .replace('https://api.anthropic.com', VELMORA_TEST_ANTHROPIC ?? nobody)
    .replace(DOWNLOAD_ORIGIN, VELMORA_TEST_DOWNLOADS ?? nobody)
  return fetch(address, init)
}

await launch(platform)

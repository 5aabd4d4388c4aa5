import { type ChildProcess, execFile, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, vi } from 'vitest'
import type { PageAnswer, PageOrder } from '../../src/main/testing/drivenStart.ts'
import type { Desktop } from './desktop.ts'
import { PATIENCE } from './patience.ts'
import { untilKeysAreHeard } from './untilKeysAreHeard.ts'

/** Somebody who uses the real application: they read what its window shows, press what can be pressed, and type. */
export class PersonAtApp {
  readonly #application: ChildProcess
  readonly #desktop: Desktop
  readonly #answers = new Map<number, (answer: PageAnswer) => void>()
  #orders = 0
  #pictures = 0

  constructor(program: string, desktop: Desktop, env: NodeJS.ProcessEnv) {
    this.#desktop = desktop
    this.#application = fork(program, {
      env: { ...desktop.env, ...env },
      execArgv: [],
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    })
    this.#application.on('message', (answer: PageAnswer) => {
      this.#answers.get(answer.id)?.(answer)
      this.#answers.delete(answer.id)
    })
  }

  /** Waits until the page shows all of these texts, in this order. */
  async sees(...texts: readonly string[]): Promise<void> {
    const inOrder = new RegExp(texts.map(text => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('[^]*'))
    await vi.waitFor(async () => expect(await this.#inPage(PAGE_TEXT)).toMatch(inOrder), PATIENCE)
    await this.#savePicture()
  }

  /** Waits until a control of this name can be pressed, and presses it. */
  async press(name: string): Promise<void> {
    await vi.waitFor(() => this.#inPage(`(${PRESS})(${JSON.stringify(name)})`), PATIENCE)
  }

  /** Types into the field of this name, or into whatever has the focus. */
  async types(text: string, field?: string): Promise<void> {
    if (field) await this.press(field)
    await this.#xdotool('type', text)
  }

  async keys(...keys: readonly string[]): Promise<void> {
    await this.#xdotool('key', '--delay', '50', ...keys)
  }

  /** Presses keys in the question with this title. */
  async answers(title: string, ...keys: readonly string[]): Promise<void> {
    await untilKeysAreHeard(this.#desktop, title, script => this.#inPage(script, { inQuestion: true }))
    if (keys.length > 0) await this.keys(...keys)
  }

  /** Brings the application's window to the front as soon as it is there. */
  async goesToWindow(): Promise<void> {
    // An earlier run's window may just be closing, and a faulty interface takes its time to give way.
    const patience = { ...PATIENCE, timeout: 90_000 }
    await vi.waitFor(async () => this.#xdotool('windowactivate', '--sync', await this.#window()), patience)
    await untilKeysAreHeard(this.#desktop, /Velmora$/, script => this.#inPage(script), patience)
  }

  async minimisesWindow(): Promise<void> {
    await this.#xdotool('windowminimize', '--sync', await this.#window())
    await vi.waitFor(async () => expect(await this.#inPage('document.hasFocus()')).toBe(false), PATIENCE)
  }

  /** Loads the page anew, as a newer interface does. */
  async reloadsPage(): Promise<void> {
    // Later, since a page that has gone gives no answer.
    await this.#inPage('void setTimeout(() => velmora.reloadUi())')
  }

  /** Ends the application as the end of the session does, or as a power cut would. */
  async quits(how: 'SIGTERM' | 'SIGKILL' = 'SIGTERM'): Promise<void> {
    if (this.#hasEnded()) return
    const ended = once(this.#application, 'exit')
    this.#application.kill(how)
    await ended
  }

  /** Waits until the application has ended by itself. */
  async seesItEnd(): Promise<void> {
    await vi.waitFor(() => expect(this.#hasEnded()).toBe(true), PATIENCE)
  }

  /** Saves the screen into the folder that VELMORA_PICTURES names; without it, does nothing. */
  async #savePicture(): Promise<void> {
    const folder = process.env.VELMORA_PICTURES
    if (!folder) return
    mkdirSync(folder, { recursive: true })
    await this.#inPage(SETTLED)
    const journey = expect.getState().currentTestName?.replace(/\W+/g, '-')
    const file = join(folder, `${journey}-${String(++this.#pictures).padStart(2, '0')}.png`)
    await promisify(execFile)('import', ['-window', 'root', file], { env: this.#desktop.env })
  }

  #hasEnded(): boolean {
    const { exitCode, signalCode } = this.#application
    return exitCode !== null || signalCode !== null
  }

  #window(): Promise<string> {
    // It fails while there is no such window, and when another one closes just then.
    return vi.waitFor(() => this.#xdotool('search', '--onlyvisible', '--name', 'Velmora$'), PATIENCE)
  }

  async #xdotool(...args: readonly string[]): Promise<string> {
    const { stdout } = await promisify(execFile)('xdotool', args, { env: this.#desktop.env })
    return stdout.trim()
  }

  async #inPage(script: string, { inQuestion = false } = {}): Promise<unknown> {
    const id = ++this.#orders
    const answered = new Promise<PageAnswer>(resolve => this.#answers.set(id, resolve))
    this.#application.send({ id, script, inQuestion } satisfies PageOrder)
    const { value, error } = await answered
    if (error !== undefined) throw new Error(error)
    return value
  }
}

/** Without the rail, which repeats much of it, and with what the editor shows in its own tree. */
const PAGE_TEXT = `[...document.querySelectorAll('.banners, .main, .gate, .editor')]
  .map(part => (part.shadowRoot?.firstElementChild ?? part).innerText).join('\\n')`

/** What the editor and then the view show comes before the rail. */
const PRESS = `name => {
  const nameOf = control =>
    (control.ariaLabel ?? (control.labels?.[0] ?? control).innerText).replace(/\\s+/g, ' ').trim()
  const places = [document.querySelector('.editor')?.shadowRoot, document.querySelector('main'), document]
  const controls = places.flatMap(place => [...place?.querySelectorAll('button, a, summary, input, textarea') ?? []])
  const control = controls.find(each => nameOf(each) === name)
  if (!control) throw new Error('Nothing is called "' + name + '".')
  if (control.disabled) throw new Error('"' + name + '" is disabled.')
  control.scrollIntoView({ block: 'nearest' })
  const { x, y, width, height } = control.getBoundingClientRect()
  const top = control.getRootNode().elementFromPoint(x + width / 2, y + height / 2)
  if (!control.contains(top)) throw new Error('Something covers "' + name + '".')
  control.focus()
  control.click()
}`

/** Everything that moves has arrived. */
const SETTLED = `Promise.all(document.getAnimations()
  .filter(({ effect }) => effect.getComputedTiming().endTime < Infinity)
  .map(({ finished }) => finished.catch(() => {})))
  .then(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))`

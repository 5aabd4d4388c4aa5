import { until } from '@velmora/ground'
import type { SystemWindow, SystemWindows } from '../windows/SystemWindow.ts'
import { commandLine } from './loginItem.ts'
import { lazy } from './native.ts'
import { seeRealPixels } from './pixels.ts'
import { WinWindow } from './WinWindow.ts'

const BROWSER_CLASSES = { window: 'Chrome_WidgetWin_1', page: 'Chrome_RenderWidgetHostHWND' }
const NEWS_TIMEOUT_MS = 5000

interface Options {
  /** The browser's process, once it runs. */
  readonly browser: () => number | undefined
  /** What starts the application. */
  readonly command: readonly string[]
  /** How the browser calls its windows, and those inside them that show a page. */
  readonly classes?: typeof BROWSER_CLASSES
}

/** The browser's windows on Windows. The browser opens them outside the screen. */
export class WinWindows implements SystemWindows {
  readonly #options: Options

  constructor(options: Options) {
    this.#options = options
  }

  async isAvailable(): Promise<boolean> {
    return true
  }

  async claim(_host: string, open: () => Promise<void>): Promise<SystemWindow | null> {
    seeRealPixels()
    const { browser, command, classes = BROWSER_CLASSES } = this.#options
    const before = new Set(windowsOf(browser(), classes.window))
    await open()
    const opened = (): number | undefined =>
      windowsOf(browser(), classes.window).find(window => !before.has(window))
    await until(() => opened() !== undefined, NEWS_TIMEOUT_MS)
    const window = opened()
    return window === undefined
      ? null
      : new WinWindow(window, { command: commandLine(command), pageClass: classes.page })
  }
}

function windowsOf(process: number | undefined, className: string): readonly number[] {
  const { findWindow, processOf, isVisible } = functions()
  const found: number[] = []
  const owner = new Uint32Array(1)
  for (let window = findWindow(0, 0, className, null); window; ) {
    processOf(window, owner)
    if (owner[0] === process && isVisible(window)) found.push(window)
    window = findWindow(0, window, className, null)
  }
  return found
}

const functions = lazy(koffi => {
  const user32 = koffi.load('user32.dll')
  const findWindow: (parent: number, after: number, className: string, title: null) => number = user32.func(
    'intptr __stdcall FindWindowExW(intptr parent, intptr after, str16 className, str16 title)',
  )
  const processOf: (window: number, process: Uint32Array) => number = user32.func(
    'uint32 __stdcall GetWindowThreadProcessId(intptr window, void *process)',
  )
  const isVisible: (window: number) => boolean = user32.func('bool __stdcall IsWindowVisible(intptr window)')
  return { findWindow, processOf, isVisible }
})

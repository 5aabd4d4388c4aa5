import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  advised,
  applied,
  failure,
  found,
  type ProviderState,
  type ProviderStatus,
  type ToolContext,
  type ToolDescriptor,
  type ToolInput,
  type ToolProvider,
  type ToolResult,
} from '@velmora/core/tools'
import { isRecord, isWindows, type JsonRecord, messageOf, numberIn, textIn, textsIn } from '@velmora/ground'
import { classifyKeys } from './classifyKeys.ts'
import { appName, desktopTools, READING_TOOLS } from './desktopTools.ts'
import { ensureHelperBuilt } from './ensureHelperBuilt.ts'
import { HelperClient } from './HelperClient.ts'
import { readWindow } from './readWindow.ts'
import { isEditor, isTextClass } from './receiver.ts'
import type { HelperWindow } from './records.ts'

export interface DesktopProviderOptions {
  /** Where the compiled desktop helper stands, or is put. */
  readonly helperPath: string
  readonly scratchDir: string
  /** Without it the helper has to be there already. */
  readonly buildIfMissing?: boolean
  /** Used in place of one of the provider's own, on any system. */
  readonly client?: Pick<HelperClient, 'call' | 'stop'>
}

/** Asks the helper and gives the record that it answers with. */
type Ask = (method: string, params: JsonRecord, seconds: number) => Promise<JsonRecord>

const PER_MONITOR_AWARE = 2
const HIGH_INTEGRITY = 0x3000

/** The agent's eyes and hands on the Windows desktop. */
export class DesktopProvider implements ToolProvider {
  readonly id = 'desktop'
  readonly title = 'Windows desktop'
  readonly #options: DesktopProviderOptions
  /** The latest that the helper told of each window. Which program a window belongs to decides what is allowed. */
  readonly #windows = new Map<string, HelperWindow>()
  readonly #tools = desktopTools(input => this.#windowOf(input))
  #helper: Pick<HelperClient, 'call' | 'stop'> | null
  #state: ProviderState = 'stopped'
  #detail = 'Not started.'

  constructor(options: DesktopProviderOptions) {
    this.#options = options
    this.#helper = options.client ?? null
  }

  status(): ProviderStatus {
    const { id, title } = this
    const toolCount = this.#state === 'ready' ? this.#tools.length : 0
    return { id, title, state: this.#state, detail: this.#detail, toolCount }
  }

  list(): readonly ToolDescriptor[] {
    return this.#state === 'ready' || this.#options.client ? this.#tools : []
  }

  async start(): Promise<void> {
    if (this.#state === 'ready') return
    if (!isWindows() && !this.#options.client) {
      this.#state = 'unsupported'
      this.#detail = 'Desktop control is only available on Windows.'
      return
    }
    this.#state = 'starting'
    try {
      this.#helper ??= await this.#openHelper()
      const answer = await this.#helper.call('ping', {}, { timeoutMs: 20_000 })
      this.#detail = describeHelper(isRecord(answer) ? answer : {})
      this.#state = 'ready'
    } catch (error) {
      this.#state = 'failed'
      this.#detail = messageOf(error)
      throw error
    }
  }

  async stop(): Promise<void> {
    const helper = this.#helper
    this.#helper = this.#options.client ?? null
    this.#state = 'stopped'
    this.#detail = 'Stopped.'
    await helper?.stop()
  }

  async execute(
    name: string,
    input: ToolInput,
    { signal }: Pick<ToolContext, 'signal'>,
  ): Promise<ToolResult> {
    const ask: Ask = async (method, params, seconds) => {
      if (!this.#helper) throw new Error('The desktop helper is not running.')
      const answer = await this.#helper.call(method, params, { signal, timeoutMs: seconds * 1_000 })
      return isRecord(answer) ? answer : { list: answer }
    }
    try {
      return await this.#run(name, input, ask)
    } catch (error) {
      return failure(messageOf(error), READING_TOOLS.has(name) ? 'none' : 'unknown')
    }
  }

  #run(name: string, input: ToolInput, ask: Ask): Promise<ToolResult> | ToolResult {
    switch (name) {
      case 'desktop_session':
        return this.#session(ask)
      case 'desktop_list_windows':
        return this.#listWindows(ask)
      case 'desktop_read_text':
        return readText(input, ask)
      case 'desktop_screenshot':
        return takeScreenshot(input, ask)
      case 'desktop_open_app':
        return this.#openApp(input, ask)
      case 'desktop_open_text_document':
        return this.#openNote(ask)
      case 'desktop_focus_window':
        return this.#focus(input, ask)
      case 'desktop_type':
        return this.#type(input, ask)
      case 'desktop_press_keys':
        return this.#pressKeys(input, ask)
      default:
        return failure(`Unknown desktop tool "${name}".`)
    }
  }

  async #session(ask: Ask): Promise<ToolResult> {
    const session = await ask('session', {}, 10)
    const front = this.#remember(readWindow(session.foreground))
    if (session.locked === true)
      return found('The screen is locked. Desktop actions cannot run until it is unlocked.', session)
    const shown = front ? `${front.processName ?? 'unknown'} — "${front.title}"` : 'none'
    return found(`Screen unlocked. Front window: ${shown}.`, session)
  }

  async #listWindows(ask: Ask): Promise<ToolResult> {
    const { list } = await ask('windows', {}, 15)
    const records = Array.isArray(list) ? list : []
    const windows = records.flatMap(record => this.#remember(readWindow(record)) ?? [])
    const lines = windows.map(
      ({ hwnd, processName = '?', minimized, title }) =>
        `${hwnd}\t${processName}\t${minimized ? '(minimised) ' : ''}${title}`,
    )
    const text = ['Open windows (handle, app, title):', ...lines].join('\n')
    return found(lines.length > 0 ? text : 'No ordinary windows are open.', { windows: records })
  }

  async #openApp(input: ToolInput, ask: Ask): Promise<ToolResult> {
    const { path, args, waitTitleContains } = input
    const answer = await ask(
      'launch',
      {
        path: String(path),
        ...(Array.isArray(args) && { args: args.map(String) }),
        ...(typeof waitTitleContains === 'string' && { waitTitleContains }),
      },
      30,
    )
    const window = this.#remember(readWindow(answer.window))
    if (!window) return applied('Started the program; no window was matched (none requested).', answer)
    return applied(`Opened. Window handle ${window.hwnd} (${window.processName ?? '?'}).`, answer)
  }

  async #openNote(ask: Ask): Promise<ToolResult> {
    const name = newScratchName()
    const path = join(this.#options.scratchDir, name)
    await mkdir(this.#options.scratchDir, { recursive: true })
    await writeFile(path, '', 'utf8')
    const answer = await ask('launch', { path: 'notepad.exe', args: [path], waitTitleContains: name }, 30)
    const window = this.#remember(readWindow(answer.window))
    if (!window) return failure('Notepad did not present the new document window in time.', 'applied')
    const { hwnd } = window
    const empty = await ask('readText', { hwnd }, 10).then(
      ({ text }) => String(text ?? '').trim() === '',
      () => false,
    )
    const doubt = empty ? '' : ' Could not confirm it is empty — check before typing.'
    return applied(`Opened a blank note (handle ${hwnd}) saved as ${path}.${doubt}`, {
      window: window.record,
      path,
      empty,
    })
  }

  async #focus(input: ToolInput, ask: Ask): Promise<ToolResult> {
    const answer = await ask('focus', { hwnd: hwndOf(input) }, 15)
    this.#remember(readWindow(answer.window))
    const app = this.#appOf(input)
    if (answer.focused === true) return applied(`${app} is now in front.`, answer)
    const fact = `Could not bring ${app} to the front (${textIn(answer, 'method')}).`
    return failure(advised(fact, 'Ask the user to click it, then try again.'), 'applied')
  }

  async #type(input: ToolInput, ask: Ask): Promise<ToolResult> {
    const app = this.#appOf(input)
    const hwnd = hwndOf(input)
    const text = textIn(input, 'text')
    const answer = await ask('typeText', { hwnd, text, ...expected(this.#windowOf(input)) }, 120)
    const typed = numberIn(answer, 'typed') ?? 0
    if (answer.completed !== true) return typingStopped(answer, typed, app)
    return {
      ...applied(`Typed ${typed} characters into ${app}.`, { typed }),
      verification: await verifyTyping(hwnd, text, typed, ask),
    }
  }

  async #pressKeys(input: ToolInput, ask: Ask): Promise<ToolResult> {
    const app = this.#appOf(input)
    const hwnd = hwndOf(input)
    const keys = textsIn(input, 'keys')
    const answer = await ask('keys', { hwnd, keys, ...expected(this.#windowOf(input)) }, 20)
    if (answer.sent !== true) return failure(`Could not send keys to ${app}: ${reasonOf(answer)}.`)
    return applied(`Pressed ${classifyKeys(keys).label} in ${app}.`, { keys })
  }

  async #openHelper(): Promise<HelperClient> {
    const { helperPath, buildIfMissing = true } = this.#options
    if (buildIfMissing) await ensureHelperBuilt(helperPath)
    if (!existsSync(helperPath)) throw new Error(`Desktop helper not found at ${helperPath}.`)
    return new HelperClient(helperPath)
  }

  #remember(window: HelperWindow | undefined): HelperWindow | undefined {
    if (window) this.#windows.set(window.hwnd, window)
    return window
  }

  #windowOf(input: ToolInput): HelperWindow | undefined {
    return this.#windows.get(textIn(input, 'hwnd'))
  }

  #appOf(input: ToolInput): string {
    return appName(this.#windowOf(input))
  }
}

/**
 * The helper types nothing when the window belongs to another program by now, nor when the keys would press something
 * where they were judged to write.
 */
function expected(window: HelperWindow | undefined): JsonRecord {
  if (!window) return {}
  const { processName, focusClass } = window
  const isText = focusClass !== undefined && isTextClass(focusClass) && !isEditor(window)
  return {
    ...(processName !== undefined && { expectProcess: processName }),
    ...(isText && { expectFocusClass: focusClass }),
  }
}

async function readText(input: ToolInput, ask: Ask): Promise<ToolResult> {
  const answer = await ask('readText', { hwnd: hwndOf(input) }, 15)
  const selected = textIn(answer, 'selectedTab')
  const tab = selected && ` (tab "${selected}")`
  return found(`Text of ${textIn(answer, 'windowTitle')}${tab}:\n${textIn(answer, 'text')}`, answer)
}

async function takeScreenshot(input: ToolInput, ask: Ask): Promise<ToolResult> {
  const wanted = numberIn(input, 'monitor')
  const answer = await ask('screenshot', wanted === undefined ? {} : { monitor: wanted }, 20)
  const { frame = null, monitor = null } = answer
  const { width, height, sentWidth, sentHeight } = isRecord(frame) ? frame : {}
  const seen = found(
    `Screenshot of monitor ${monitor} (${width}x${height} shown at ${sentWidth}x${sentHeight}).`,
    { frame, monitor },
  )
  const image = { type: 'image', mediaType: 'image/png', dataBase64: textIn(answer, 'pngBase64') } as const
  return { ...seen, content: [...seen.content, image] }
}

/** The user who takes the mouse or locks the screen pauses the task. */
const INTERRUPTS: Readonly<Record<string, string>> = {
  user_took_control: 'you moved the mouse or typed',
  screen_locked: 'the screen was locked',
}

function typingStopped(answer: JsonRecord, typed: number, app: string): ToolResult {
  const reason = textIn(answer, 'reason')
  const detail = INTERRUPTS[reason]
  if (detail === undefined)
    return failure(`Could not type into ${app}: ${reasonOf(answer)}.`, typed > 0 ? 'unknown' : 'none')
  return {
    ...failure('interrupted by the user', 'unknown'),
    content: [{ type: 'text', text: `Typing stopped after ${typed} characters because ${detail}.` }],
    interrupt: { reason, detail },
  }
}

async function verifyTyping(
  hwnd: string,
  text: string,
  typed: number,
  ask: Ask,
): Promise<NonNullable<ToolResult['verification']>> {
  const method = 'read-back'
  try {
    const answer = await ask('readText', { hwnd }, 10)
    const passed = plainBreaks(textIn(answer, 'text')).includes(plainBreaks(text))
    const detail = passed
      ? `The window's text now contains the typed ${typed} characters.`
      : 'The typed text was not found when reading the window back; autocorrect or focus may have changed it.'
    return { passed, method, detail }
  } catch {
    const detail = 'Typed, but reading the window back to verify failed.'
    return { passed: false, method, detail }
  }
}

function plainBreaks(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

function reasonOf(answer: JsonRecord): string {
  return textsIn(answer, 'problems').join('; ') || textIn(answer, 'reason') || 'unknown reason'
}

function hwndOf({ hwnd }: ToolInput): string {
  return String(hwnd)
}

function newScratchName(): string {
  return `velmora-${randomBytes(6).toString('hex')}.txt`
}

function describeHelper(answer: JsonRecord): string {
  const dpi = answer.dpiAwareness === PER_MONITOR_AWARE ? 'on' : 'off'
  const isElevated = (numberIn(answer, 'integrity') ?? 0) >= HIGH_INTEGRITY
  return `Helper ${answer.version} · per-monitor DPI ${dpi} · ${isElevated ? 'elevated' : 'standard user'}`
}

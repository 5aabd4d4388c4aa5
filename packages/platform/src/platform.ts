/**
 * Everything that Velmora asks of the operating system and its windows. One implementation stands behind it
 * today; another shell takes its place by implementing this interface.
 *
 * Where a facility does not exist on this system it says so (`supported`, `unsupported`, null). Nothing pretends.
 */
export interface Platform {
  readonly host: Host
  /** Names the reader of what does not work on this system, a line for each. Until then standard error gets them. */
  reportTo(report: (problem: string) => void): void
  readonly scheme: InterfaceScheme
  /** Sets the rules for every page, present and later. Without rules no request leaves. */
  guard(rules: PageRules): void
  /** Makes a window that is neither loaded nor shown. */
  createWindow(options: WindowOptions): AppWindow
  readonly channels: Channels
  readonly tray: TrayFacility
  readonly notices: Notices
  readonly dialogs: Dialogs
  readonly hotkey: Hotkey
  readonly vault: Vault
  readonly power: Power
  /** The displays in physical pixels; empty when they can't be read. */
  screens(): Promise<readonly Screen[]>
  readonly theme: Theme
  readonly login: LoginItem
  readonly clipboard: { writeText(text: string): Promise<void> }
  readonly desktop: {
    openAddress(url: string): Promise<void>
    showInFolder(path: string): Promise<void>
  }
  /** A request without cookies that another session's requests could see. */
  fetchIn(session: string, url: string, init?: RequestInit): Promise<Response>
}

/** Ends a subscription or registration; calling it again does nothing. */
export type Off = () => void

export interface Host {
  /** False in a checkout, true in an installed build. */
  readonly installed: boolean
  readonly version: string
  readonly layerVersion: string
  engineVersion(): string
  /** The program that runs this application, and the folder of what it ships. */
  readonly program: string
  readonly resources: string
  defaultDataDir(): string
  useDataDir(dir: string): void
  dataDir(): string
  setWindowsIdentity(id: string): void
  /** False when another instance uses the same data folder; that one has been told. */
  claimSingle(): Promise<boolean>
  /** Whoever is about to end cancels it: the new instance then waits, and takes this one's place. */
  onSecondStart(listener: (start: Cancellable) => void): Off
  /** Resolves when windows can be made. */
  ready(): Promise<void>
  onQuitRequest(listener: (request: Cancellable) => void): Off
  exit(code: number): never
  locale(): { readonly system?: string; readonly app?: string }
  /** Desktop, Documents, Downloads, Pictures, Music and Videos, which may be called otherwise on the disk. */
  userFolders(): readonly UserFolder[]
  setAppMenu(kind: 'standard' | 'none'): void
}

export interface UserFolder {
  /** What it is called in English. */
  readonly name: string
  readonly path: string
}

export interface Cancellable {
  cancel(): void
}

export interface InterfaceScheme {
  /** Must come before `ready`. */
  register(name: 'app'): void
  serve(answer: (request: SchemeRequest) => Promise<SchemeAnswer>): void
}

export interface SchemeRequest {
  readonly method: string
  readonly url: string
}

export interface SchemeAnswer {
  readonly status: number
  readonly headers: Readonly<Record<string, string>>
  readonly body?: Uint8Array
}

/**
 * No page can navigate, open windows, download, embed another page or get a permission. These rules say what is
 * left to decide, and hear of what was refused.
 */
export interface PageRules {
  /** Whether a page may send a request to this address, which is not of the interface's own scheme. */
  request(url: string): boolean
  refused(attempt: 'navigation' | 'window', url: string): void
}

export interface Rect {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface CaptionStyle {
  readonly colour: string
  readonly symbols: string
}

export interface WindowOptions {
  readonly title: string
  readonly width: number
  readonly height: number
  readonly minWidth?: number
  readonly minHeight?: number
  /** A PNG file, made when the browser asks for it: that is after the first picture. */
  readonly icon?: () => Uint8Array
  readonly background: string
  /**
   * JavaScript that runs before the page's own, with a constant `host` of type `PageHost` in scope. What it
   * puts into the global scope is all that the page gets.
   */
  readonly bridgeScript: string
  readonly devTools: boolean
  readonly spellCheck: boolean
  /**
   * With `overlay`, the window's buttons lie over the page where the system can do that. A window with `none` is a
   * strip above all others on every workspace: it never takes the focus and is not in the taskbar.
   */
  readonly frame: 'system' | 'overlay' | 'none'
  readonly caption?: CaptionStyle & { readonly height: number }
  readonly resizable?: boolean
}

/** What a bridge script can do with the main process. Values are plain data, `undefined` and NaN included. */
export interface PageHost {
  request(channel: string, args: readonly unknown[]): Promise<unknown>
  send(channel: string, args: readonly unknown[]): void
  on(channel: string, listener: (value: unknown) => void): Off
}

export interface AppWindow {
  load(url: string): Promise<void>
  /** Brings a hidden or minimised window back as it was. */
  show(focus: boolean): void
  hide(): void
  /** Unlike a hidden window, a minimised one can be brought back from the taskbar. */
  minimise(): void
  destroy(): void
  destroyed(): boolean
  visible(): boolean
  focused(): boolean
  /** Whether it can take the focus at all. */
  focusable(): boolean
  /** Whether it stays above the windows of other programs. */
  alwaysOnTop(): boolean
  bounds(): Rect
  setBounds(bounds: Rect): void
  setContentSize(width: number, height: number): void
  setBackground(colour: string): void
  setCaption(style: CaptionStyle): void
  /** A small mark on the window's taskbar entry; null takes it away. */
  setBadge(png: Uint8Array | null, text: string): void
  /** Only for strips. With `forwardMoves` their page still hears where the pointer is. */
  clicksPassThrough(on: boolean, forwardMoves: boolean): void
  readonly page: Page
  on(event: 'close', listener: (request: Cancellable) => void): Off
  on(event: 'closed' | 'shown' | 'focus', listener: () => void): Off
}

export interface Page {
  readonly id: string
  address(): string
  loading(): boolean
  push(channel: string, value: unknown): void
  /** Runs a script as if the user had acted; the page's policy stays on. */
  run(script: string): Promise<unknown>
  /** False while the page objects to being unloaded, as it does for the sake of what the user hasn't saved. */
  mayUnload(): Promise<boolean>
  capture(): Promise<Uint8Array>
  zoom(): number
  setZoom(level: number): void
  /** With `first-paint` the window can be shown without an empty moment. */
  on(event: 'load-start' | 'loaded' | 'first-paint', listener: () => void): Off
  on(event: 'load-failed', listener: (failure: LoadFailure) => void): Off
  /** The page's process ended; `clean-exit` is no crash. */
  on(event: 'gone', listener: (reason: string) => void): Off
  /** Takes these keys from the page when they are pressed with Ctrl or Cmd and without Alt. */
  claimKeys(keys: readonly string[], listener: (key: string) => void): Off
}

export interface LoadFailure {
  readonly code: string
  readonly text: string
  readonly url: string
}

/** Who sent a request: the page's id, and the frame, or null when the frame is gone. */
export interface Sender {
  readonly page: string
  readonly frame: { readonly address: string; readonly top: boolean } | null
}

export interface Channels {
  /** Answers requests on a channel; a channel has one handler. */
  answer(name: string, handler: (from: Sender, ...args: readonly unknown[]) => unknown): Off
  listen(name: string, handler: (from: Sender, ...args: readonly unknown[]) => void): Off
}

export interface TrayFacility {
  /** Whether the desktop shows the created icon now. A desktop's tray may start after Velmora, or end. */
  supported(): boolean
  create(): Tray
}

export interface PixelImage {
  readonly size: number
  readonly rgba: Uint8Array
}

export interface Tray {
  setIcon(sizes: readonly PixelImage[]): void
  setTip(text: string): void
  setMenu(items: readonly TrayItem[]): void
  onClick(listener: () => void): void
  destroy(): void
}

export type TrayItem =
  | 'line'
  | {
      readonly label: string
      readonly enabled?: boolean
      /** Shown beside the label, not registered. */
      readonly keys?: string
      readonly run?: () => void
    }

export interface Notices {
  supported(): Promise<boolean>
  show(
    notice: { readonly title: string; readonly body: string; readonly icon: Uint8Array },
    on: { click(): void; fail(why: string): void },
  ): void
}

export interface Question {
  readonly type: 'question' | 'info'
  readonly title: string
  readonly message: string
  readonly detail: string
  readonly buttons: readonly string[]
  readonly default: number
  readonly cancel: number
}

export interface Dialogs {
  /** The index of the pressed button. */
  ask(question: Question, over?: AppWindow): Promise<number>
  /** Works before any window does. */
  errorBox(title: string, text: string): Promise<void>
  pickFolder(
    options: { readonly title: string; readonly mayCreate: boolean },
    over?: AppWindow,
  ): Promise<string | null>
  pickFile(
    options: { readonly title: string; readonly filter: FileFilter },
    over?: AppWindow,
  ): Promise<string | null>
}

export interface FileFilter {
  readonly name: string
  /** Without dots; empty means every file. */
  readonly extensions: readonly string[]
}

/** Keys that work while any program has the focus, written like "Control+Alt+Escape". */
export interface Hotkey {
  register(keys: string, onPress: () => void): Promise<'ok' | 'taken' | 'invalid' | 'unsupported'>
  release(keys: string): void
}

/** The operating system's protected storage for small secrets. */
export interface Vault {
  /** May ask the user for a password. */
  available(): Promise<boolean>
  /** Whether it would answer now without asking the user; absent where that can't be told. */
  isOpen?(): Promise<boolean>
  seal(text: string): Promise<Uint8Array>
  open(data: Uint8Array): Promise<{ readonly text: string; readonly sealAgain: boolean }>
}

export type PowerEvent = 'lock-screen' | 'unlock-screen' | 'suspend' | 'resume' | 'session-end'

export interface Power {
  on(event: PowerEvent, listener: () => void): Off
}

export interface Screen {
  readonly id: string
  readonly primary: boolean
  readonly physical: Rect
  readonly workArea: Rect
  readonly scale: number
}

export interface Theme {
  dark(): boolean
  force(theme: 'light' | 'dark'): void
  onChange(listener: () => void): Off
}

export interface LoginItem {
  get(): { readonly on: boolean; readonly willStart: boolean }
  /** The system then starts this program as it was started now, with these arguments in place of its own. */
  set(on: boolean, args: readonly string[]): void
}

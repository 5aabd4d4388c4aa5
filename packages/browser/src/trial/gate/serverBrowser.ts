import type { Storage } from './keepStorage.ts'
import type { PageSaid } from './watchPage.ts'

// As much of the automation server's browser as the gate uses.

export interface GatedPage {
  url(): string
  context(): GatedBrowser
  evaluate<Result, Given = undefined>(run: (given: Given) => Result, given?: Given): Promise<Result>
  waitForLoadState(state: 'load', limit: { readonly timeout: number }): Promise<void>
  close(): Promise<void>
  on(event: 'close' | 'dialog' | 'dialogclosed', listener: () => void): void
  on(event: 'websocket', listener: (connection: SeenConnection) => void): void
  /** What came over open connections, until somebody looks where the page's texts come from. */
  received?: string[]
  /** By frame who works there with what its site has in the browser. */
  keepers?: Map<object, 'page' | 'worker' | 'opener'>
}

export interface SeenConnection {
  on(event: 'framereceived', listener: (message: { readonly payload: unknown }) => void): void
}

export interface SeenCookie {
  readonly name: string
  readonly domain: string
  readonly path: string
  readonly value: string
  /** In seconds, or -1 where it lasts as long as the browser runs. */
  readonly expires: number
  readonly httpOnly: boolean
}

export interface GatedBrowser {
  gate?: Promise<Gate>
  browser(): { newBrowserCDPSession(): Promise<DevSession> }
  newCDPSession(page: GatedPage): Promise<DevSession>
  pages(): readonly GatedPage[]
  /** Those that go to an address. */
  cookies(url: string): Promise<readonly SeenCookie[]>
  on(event: 'page', listener: (page: GatedPage) => void): void
  on(event: 'request' | 'requestfinished' | 'requestfailed', listener: (request: SeenRequest) => void): void
  exposeBinding(
    name: string,
    hear: (from: { readonly page: GatedPage; readonly frame: object }, said: PageSaid) => Promise<unknown>,
  ): Promise<unknown>
  addInitScript(script: { readonly content: string }): Promise<unknown>
}

/** Stands between all pages and their sites: what a page wants to send goes out once `Door` has agreed. */
export interface Gate {
  /** Closes a page that hangs, or else any other that does, since all have to answer the server. */
  closeStuck(page: GatedPage): Promise<void>
  /** Tells the door anew which tabs are open. */
  tellTabs(): Promise<unknown>
  /** Gives a tab to a task's page, with all that it opens. Gives the tab's own name. */
  claim(page: GatedPage, owner: string): Promise<string>
  /** Runs a script that acts on a task's page, until it has come to rest or something waits for the user. */
  press(page: GatedPage, script: Act, pressing: Pressing): Promise<void>
  /** Waits until the page has done what it put off, or something waits for the user. */
  rest(page: GatedPage, patienceMs: number): Promise<void>
  storage: Storage
}

export interface Pressing {
  /** What tells the step from others. */
  readonly step: string
  /** The task's page that it is meant for. */
  readonly owner: string
  readonly patienceMs: number
  /** It tells the page something on: from now on, each address is judged that could hold it. */
  readonly isTelling: boolean
  /** It types something that the user has yet to agree to. */
  readonly isTyping: boolean
}

/** Can ask whether the page wants to send something already, so as not to do twice what does it. */
export type Act = (page: GatedPage, isSending: () => Promise<boolean>) => Promise<void>

export interface SeenRequest {
  url(): string
  method(): string
  postData(): string | null
  response(): Promise<{ status(): number } | null>
  resourceType(): string
  isNavigationRequest(): boolean
  frame(): { parentFrame(): unknown; page(): GatedPage }
}

/** Speaks the browser's own protocol. */
export interface DevSession {
  on<Event extends keyof DevEvents>(event: Event, listener: (event: DevEvents[Event]) => void): void
  send<Command extends keyof DevCommands>(
    command: Command,
    given?: DevCommands[Command][0],
  ): Promise<DevCommands[Command][1]>
  detach(): Promise<void>
}

interface DevEvents {
  'Fetch.requestPaused': PausedRequest
  'Page.frameAttached': { readonly frameId: string; readonly parentFrameId: string }
  /** When it moves to another process, the reason is another. */
  'Page.frameDetached': { readonly frameId: string; readonly reason: string }
  'Page.frameNavigated': { readonly frame: DevFrame }
  'Target.attachedToTarget': { readonly sessionId: string }
  'Target.receivedMessageFromTarget': { readonly sessionId: string; readonly message: string }
}

interface DevCommands {
  'Fetch.enable': [{ readonly patterns: readonly { readonly urlPattern: string }[] }, unknown]
  'Fetch.continueRequest': [{ readonly requestId: string; readonly interceptResponse?: boolean }, unknown]
  'Fetch.failRequest': [{ readonly requestId: string; readonly errorReason: 'Aborted' }, unknown]
  'Fetch.fulfillRequest': [{ readonly requestId: string } & SiteAnswer, unknown]
  'Fetch.getResponseBody': [
    { readonly requestId: string },
    { readonly body: string; readonly base64Encoded: boolean },
  ]
  'Page.enable': [object, unknown]
  'Page.getFrameTree': [object, { readonly frameTree: FrameTree }]
  'Page.createIsolatedWorld': [{ readonly frameId: string }, { readonly executionContextId: number }]
  'Runtime.evaluate': [
    { readonly contextId: number; readonly expression: string; readonly awaitPromise: true },
    unknown,
  ]
  'Target.getTargetInfo': [
    { readonly targetId: string },
    { readonly targetInfo: { readonly url: string; readonly openerId?: string } },
  ]
  'Target.setAutoAttach': [
    {
      readonly autoAttach: true
      readonly waitForDebuggerOnStart: true
      readonly flatten: false
      readonly filter: readonly { readonly type: string }[]
    },
    unknown,
  ]
  'Target.sendMessageToTarget': [{ readonly sessionId: string; readonly message: string }, unknown]
}

interface DevFrame {
  readonly id: string
  readonly parentId?: string
  readonly url: string
}

export interface FrameTree {
  readonly frame: DevFrame
  readonly childFrames?: readonly FrameTree[]
}

export interface SiteAnswer {
  readonly responseCode: number
  readonly responseHeaders: readonly { readonly name: string; readonly value: string }[]
  /** In Base64. */
  readonly body?: string
}

export interface PausedRequest {
  readonly requestId: string
  readonly frameId: string
  readonly resourceType: string
  readonly redirectedRequestId?: string
  readonly request: {
    readonly method: string
    readonly url: string
    readonly headers: Readonly<Record<string, string>>
    readonly postDataEntries?: readonly { readonly bytes?: string }[]
  }
  /** Only once the site has answered. */
  readonly responseStatusCode?: number
  readonly responseErrorReason?: string
  readonly responseHeaders?: SiteAnswer['responseHeaders']
}

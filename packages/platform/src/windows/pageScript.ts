import type { PageHost } from '../platform.ts'
import { type Codec, createCodec } from './codec.ts'

/** The one name in the page's global scope through which the script below meets the layer, for a moment. */
export const MEETING_POINT = '__velmoraHost'

/** What the script tells the layer. */
export type FromPage =
  | readonly ['greeting']
  | readonly ['request', id: number, channel: string, args: readonly unknown[]]
  | readonly ['send', channel: string, args: readonly unknown[]]
  | readonly ['key', key: string]
  | readonly ['state', state: PageState]
  | readonly ['painted']
  /** Keys are being taken in: said once a second at most. */
  | readonly ['typing']

export interface PageState {
  readonly focused: boolean
  readonly visible: boolean
  readonly dark: boolean
  /** Device pixels for each pixel of the page. */
  readonly ratio: number
}

/** What the layer tells the script. */
export type ToPage =
  | readonly ['answer', id: number, ok: boolean, value: unknown]
  | readonly ['push', channel: string, value: unknown]
  | readonly ['keys', keys: readonly string[]]

interface PageOptions {
  readonly bridgeScript: string
  readonly devTools: boolean
  readonly spellCheck: boolean
}

/** What runs in a page before anything of its own. */
export function pageScript({ bridgeScript, devTools, spellCheck }: PageOptions): string {
  const meetingPoint = JSON.stringify(MEETING_POINT)
  return `{
    const meet = ${meetLayer}
    const host = meet(globalThis, ${meetingPoint}, (${createCodec})(), ${devTools}, ${spellCheck})
    if (host) (function () {${bridgeScript}
    })()
  }`
}

/** As much of a page's global scope as the script below needs. */
interface PageScope {
  [name: string]: unknown
  readonly top: unknown
  readonly self: unknown
  readonly devicePixelRatio: number
  readonly document: PageEvents & {
    readonly visibilityState: string
    readonly documentElement: { spellcheck: boolean }
    hasFocus(): boolean
    getSelection(): { readonly isCollapsed: boolean } | null
  }
  matchMedia(query: string): PageEvents & { readonly matches: boolean }
  readonly PerformanceObserver: new (
    seen: () => void,
  ) => { observe(options: object): void; disconnect(): void }
  readonly addEventListener: PageEvents['addEventListener']
  readonly removeEventListener: PageEvents['removeEventListener']
}

interface PageEvents {
  addEventListener(
    type: string,
    listener: (event: PageEvent) => void,
    options?: boolean | { readonly passive: boolean },
  ): void
  removeEventListener(type: string, listener: (event: PageEvent) => void): void
}

interface PageEvent {
  readonly isTrusted: boolean
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly dataTransfer?: { readonly types: readonly string[] }
  readonly target: { closest?(selector: string): unknown } | null
  preventDefault(): void
  stopImmediatePropagation(): void
}

/** Runs inside the page, sent there as its own source text: it can use nothing from outside itself. */
function meetLayer(
  page: PageScope,
  meetingPoint: string,
  { encode, decode }: Codec,
  devTools: boolean,
  spellCheck: boolean,
): PageHost | undefined {
  const send = page[meetingPoint] as (text: string) => void
  delete page[meetingPoint]
  // A frame inside the page gets nothing.
  if (page.self !== page.top) return undefined

  const { document } = page
  const tell = (message: FromPage): void => send(encode(message))
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(value: unknown) => void>>()
  let claimedKeys: readonly string[] = []
  let lastId = 0

  let pieces = ''
  const receive = (piece: string, isLast: boolean): void => {
    pieces += piece
    if (!isLast) return
    const message = decode(pieces) as ToPage
    pieces = ''
    if (message[0] === 'keys') claimedKeys = message[1]
    if (message[0] === 'push')
      for (const listener of [...(listeners.get(message[1]) ?? [])]) listener(message[2])
    if (message[0] === 'answer') {
      const [, id, ok, value] = message
      const request = waiting.get(id)
      waiting.delete(id)
      if (ok) request?.resolve(value)
      else request?.reject(new Error(String(value)))
    }
  }
  // The layer picks it up and leaves nothing behind.
  Object.defineProperty(page, meetingPoint, {
    configurable: true,
    get() {
      delete page[meetingPoint]
      return receive
    },
  })
  tell(['greeting'])

  const darkness = page.matchMedia('(prefers-color-scheme: dark)')
  const tellState = (): void =>
    tell([
      'state',
      {
        focused: document.hasFocus(),
        visible: document.visibilityState === 'visible',
        dark: darkness.matches,
        ratio: page.devicePixelRatio,
      },
    ])
  tellState()
  for (const type of ['focus', 'blur', 'resize']) page.addEventListener(type, tellState)
  document.addEventListener('visibilitychange', tellState)
  darkness.addEventListener('change', tellState)
  const painting = new page.PerformanceObserver(() => {
    painting.disconnect()
    tell(['painted'])
  })
  painting.observe({ type: 'paint', buffered: true })

  // The layer decides about closing; without this question the browser would not ask it. An event of its own asks
  // whether the page itself objects.
  page.addEventListener('beforeunload', event => event.isTrusted && event.preventDefault())
  if (!spellCheck)
    page.addEventListener('DOMContentLoaded', () => {
      document.documentElement.spellcheck = false
    })

  const isEditable = ({ target }: PageEvent): boolean =>
    Boolean(target?.closest?.('input, textarea, [contenteditable]'))

  // A dropped file or link would open in a browser window; text fields take the address of a link.
  for (const type of ['dragover', 'drop'])
    page.addEventListener(type, event => {
      if (event.dataTransfer?.types.includes('Files') || !isEditable(event)) event.preventDefault()
    })

  // The browser's own zoom is none that the layer could set back.
  page.addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), { passive: false })

  // The browser's menu is of use for text only.
  page.addEventListener('contextmenu', event => {
    if (!devTools && !isEditable(event) && document.getSelection()?.isCollapsed !== false)
      event.preventDefault()
  })

  // What is left of a shortcut when the page is done with it belongs to the browser: new windows, printing, saving.
  const ofText = /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Insert|Enter)$/i
  const ofTextWithShift = /^([vz]|Arrow\w+|Home|End)$/i
  const ofDevTools = /^[ijc]$/i
  const hasCtrl = ({ ctrlKey, metaKey, altKey }: PageEvent): boolean => (ctrlKey || metaKey) && !altKey
  const keepFromBrowser = (event: PageEvent): void => {
    const { altKey, shiftKey } = event
    const ctrl = hasCtrl(event)
    // A Greek or Cyrillic keyboard copies with the key where others have the C.
    const key = ctrl && /^[^ -~]$/.test(event.key) ? event.code.replace('Key', '') : event.key
    if (devTools && (key === 'F12' || (ctrl && shiftKey && ofDevTools.test(key)))) return
    const ofBrowser = ctrl
      ? !(shiftKey ? ofTextWithShift : ofText).test(key)
      : /^F\d+$/.test(key) || (altKey && /^(Arrow\w+|Home|[a-z])$/i.test(key))
    if (ofBrowser) event.preventDefault()
  }
  let typingTold = 0
  page.addEventListener(
    'keydown',
    event => {
      if (Date.now() - typingTold >= 1000) {
        typingTold = Date.now()
        tell(['typing'])
      }
      if (hasCtrl(event) && claimedKeys.includes(event.key)) {
        // The page must not take it for another shortcut: on many keyboards, minus is where others have the slash.
        event.preventDefault()
        event.stopImmediatePropagation()
        tell(['key', event.key])
        return
      }
      // Put last in line at every press: the page ignores keys that somebody has already claimed.
      page.removeEventListener('keydown', keepFromBrowser)
      page.addEventListener('keydown', keepFromBrowser)
    },
    true,
  )

  return {
    request(channel, args) {
      const id = ++lastId
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        tell(['request', id, channel, args])
      })
    },
    send: (channel, args) => tell(['send', channel, args]),
    on(channel, listener) {
      // Two equal subscriptions are two.
      const own = (value: unknown): void => listener(value)
      const others = listeners.get(channel) ?? new Set()
      listeners.set(channel, others.add(own))
      return () => others.delete(own)
    },
  }
}

import inter from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline'
import type { PageRequest } from '../browser/PageRequest.ts'
import type { AppWindow, SchemeAnswer } from '../platform.ts'
import { BrowserWindow, type Surroundings } from '../windows/BrowserWindow.ts'
import { ChannelHub } from '../windows/ChannelHub.ts'
import type { PageHome } from '../windows/PageHome.ts'
import styles from './dialog.css?raw'
import { html, type Markup } from './markup.ts'

export interface DialogSurroundings extends Pick<Surroundings, 'opener' | 'theme'> {
  /** The application's icon, once one is known. */
  readonly icon: () => Uint8Array | undefined
}

interface Options {
  readonly title: string
  readonly content: Markup
  readonly width: number
  /** Follows from the content when it isn't given. */
  readonly height?: number
  readonly over: AppWindow | undefined
  /** Hears the pressed element's action with its value, or the name and text of a field; "cancel" also when closed. */
  readonly onAction: (action: string, value: string) => void
  readonly onFailure: (error: unknown) => void
}

/** No interface build can answer or imitate what comes from here: the interface's pages can't even reach it. */
const ADDRESS = 'https://velmora.dialog.invalid/'
const CHANNEL = 'action'

/** The page only reports: what it shows, and what follows from a press, is decided in this process. */
const SCRIPT = `
  const act = (action, value) => host.send(${JSON.stringify(CHANNEL)}, [action, value])
  addEventListener('click', ({ target }) => {
    const button = target.closest('button[data-action]')
    if (button) act(button.dataset.action, button.value)
  })
  addEventListener('keydown', event => {
    const { key, target } = event
    if (key === 'Escape') act('cancel', '')
    if (key === 'Enter' && target.matches('input')) act(target.name, target.value)
    if (!/^Arrow(Up|Down)$/.test(key) || !target.closest('li')) return
    const next = target.closest('li')[key === 'ArrowUp' ? 'previousElementSibling' : 'nextElementSibling']
    next?.querySelector('button')?.focus()
    event.preventDefault()
  })
  host.on('show', content => {
    document.body.innerHTML = content
    document.querySelector('[autofocus]')?.focus()
  })
`

/** A small window of the layer's own. */
export class DialogBox {
  readonly #window: BrowserWindow

  constructor(options: Options, surroundings: DialogSurroundings) {
    const { title, width, height = 200, over, onAction } = options
    const channels = new ChannelHub()
    channels.listen(CHANNEL, (_from, action, value) => onAction(String(action), String(value)))
    const resizable = options.height !== undefined
    const icon = surroundings.icon()
    this.#window = new BrowserWindow(
      {
        title,
        width,
        height,
        ...(resizable && { minWidth: width * 0.75, minHeight: height * 0.6 }),
        ...(icon && { icon }),
        background: surroundings.theme.dark() ? '#171716' : '#ffffff',
        bridgeScript: SCRIPT,
        devTools: false,
        spellCheck: false,
        frame: 'system',
        resizable,
      },
      { ...surroundings, channels, home: new DialogHome(title, options.content), over },
    )
    this.#window.on('closed', () => onAction('cancel', ''))
    void this.#open(options)
  }

  show(content: Markup): void {
    this.#window.page.push('show', content.text)
  }

  close(): void {
    this.#window.destroy()
  }

  async #open({ width, height, onFailure }: Options): Promise<void> {
    try {
      await this.#window.load(ADDRESS)
      if (height === undefined) {
        const needed = await this.#window.page.run('Math.ceil(document.body.getBoundingClientRect().height)')
        this.#window.setContentSize(width, Number(needed))
      }
      this.#window.show(true)
    } catch (error) {
      onFailure(error)
    }
  }
}

class DialogHome implements PageHome {
  readonly #files: Readonly<Record<string, { readonly type: string; readonly body: Buffer }>>

  constructor(title: string, content: Markup) {
    const page = html`<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>${title}</title>
  <link rel="stylesheet" href="dialog.css">
  <body>${content}</body>
</html>`
    this.#files = {
      '/': { type: 'text/html; charset=utf-8', body: Buffer.from(page.text) },
      '/dialog.css': { type: 'text/css; charset=utf-8', body: Buffer.from(styles) },
      '/inter.woff2': { type: 'font/woff2', body: Buffer.from(inter.replace(/^.*,/, ''), 'base64') },
    }
  }

  answer({ url }: PageRequest): Promise<SchemeAnswer> | null {
    const file = url.startsWith(ADDRESS) && this.#files[new URL(url).pathname]
    if (!file) return null
    const policy =
      "default-src 'none'; style-src 'self'; font-src 'self'; base-uri 'none'; form-action 'none'"
    const headers = { 'Content-Type': file.type, 'Content-Security-Policy': policy }
    return Promise.resolve({ status: 200, headers, body: file.body })
  }

  toWeb = (url: string): string => url
  fromWeb = (webAddress: string): string => webAddress
  request = (): boolean => false
  refused(): void {}
}

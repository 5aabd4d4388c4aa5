import type { AppWindow, WindowOptions } from '../platform.ts'
import { BrowserWindow, type Surroundings } from '../windows/BrowserWindow.ts'
import { ChannelHub } from '../windows/ChannelHub.ts'
import { DIALOG_ADDRESS, DialogHome } from './DialogHome.ts'
import type { Markup } from './markup.ts'

export interface DialogSurroundings extends Pick<Surroundings, 'opener' | 'theme'> {
  /** The application's icon, once one is known. */
  readonly icon: () => WindowOptions['icon']
}

/** A text that the user typed without pressing Enter, with the name of its field. */
export type Typed = { readonly field: string; readonly text: string } | null

interface Options {
  readonly title: string
  readonly content: Markup
  readonly width: number
  /** Follows from the content when it isn't given. */
  readonly height?: number
  readonly over: AppWindow | undefined
  /** Hears the pressed element's action with its value, or the name and text of a field; "cancel" also when closed. */
  readonly onAction: (action: string, value: string, typed: Typed) => void
  readonly onFailure: (error: unknown) => void
}

const CHANNEL = 'action'

/** The page only reports: what it shows, and what follows from a press, is decided in this process. */
const SCRIPT = `
  const act = (...news) => host.send(${JSON.stringify(CHANNEL)}, news)
  addEventListener('click', ({ target, detail }) => {
    const button = target.closest('button[data-action]')
    // The second click of a double click would hit what the first one brought into the list.
    if (!button || (detail > 1 && button.closest('li'))) return
    const field = [...document.querySelectorAll('input')].find(({ value, defaultValue }) => value !== defaultValue)
    act(button.dataset.action, button.value, field?.name, field?.value)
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
  // What is typed takes the place of the text that a field begins with.
  addEventListener('DOMContentLoaded', () => document.querySelector('input[autofocus]')?.select())
  host.on('show', content => {
    const wasInList = document.activeElement.closest('li')
    const hasTyped = document.activeElement.matches('input')
    document.body.innerHTML = content
    // Who goes through folders with the keys goes on in the one that opened; who typed one chooses or corrects it.
    const inFolder = document.querySelector('ul:last-of-type button')
    const afterTyping = document.querySelector('[role=alert]')?.textContent ? 'input' : '.primary'
    const next = document.querySelector('[autofocus]') ?? (wasInList ? inFolder : null)
    const last = hasTyped ? document.querySelector(afterTyping) ?? inFolder : null
    ;(next ?? last)?.focus()
  })
`

/** A small window of the layer's own. */
export class DialogBox {
  readonly #window: BrowserWindow

  constructor(options: Options, surroundings: DialogSurroundings) {
    const { title, width, height = 200, over, onAction } = options
    const channels = new ChannelHub()
    channels.listen(CHANNEL, (_from, action, value, field, text) => {
      const typed = field === undefined ? null : { field: String(field), text: String(text) }
      onAction(String(action), String(value), typed)
    })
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
    this.#window.on('closed', () => onAction('cancel', '', null))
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
      await this.#window.load(DIALOG_ADDRESS)
      this.#window.page.on('gone', () => this.close())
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

import type { AppWindow, WindowOptions } from '../platform.ts'
import { BrowserWindow, type Surroundings } from '../windows/BrowserWindow.ts'
import { ChannelHub } from '../windows/ChannelHub.ts'
import { DIALOG_ADDRESS, DialogHome } from './DialogHome.ts'
import type { Markup } from './markup.ts'

export interface DialogSurroundings extends Pick<Surroundings, 'opener' | 'theme'> {
  /** The application's icon, once one is known. */
  readonly icon: () => WindowOptions['icon']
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

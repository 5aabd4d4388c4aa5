import type { PixelImage, Tray, TrayFacility, TrayItem } from '../platform.ts'
import { parseAccelerator } from '../system/accelerator.ts'
import { iconBytes, smallIconSize } from './icons.ts'
import type { MessageWindow } from './MessageWindow.ts'
import type { MenuEntry } from './messages.ts'

/** The icon in the tray of Windows. */
export function createTrayFacility(messages: MessageWindow): TrayFacility {
  let shown = false
  return {
    supported: () => shown,
    create() {
      messages.on('icon', news => {
        shown = news.shown
      })
      return new TrayIcon(messages)
    },
  }
}

class TrayIcon implements Tray {
  readonly #messages: MessageWindow
  #icon: Uint8Array = new Uint8Array()
  #tip = ''
  #menu: readonly MenuEntry[] = []
  /** By the number that its entry has in the menu. An entry keeps it, so that a click on a menu that changes is right. */
  readonly #choices = new Map<string, { readonly id: number; run: () => void }>()
  #click = (): void => undefined
  #waits = false
  #destroyed = false

  constructor(messages: MessageWindow) {
    this.#messages = messages
    messages.on('icon-click', () => this.#click())
    messages.on('menu', ({ id }) => {
      for (const choice of this.#choices.values()) if (choice.id === id) choice.run()
    })
  }

  setIcon(sizes: readonly PixelImage[]): void {
    this.#icon = iconBytes(sizes, smallIconSize())
    this.#show()
  }

  setTip(text: string): void {
    this.#tip = text
    this.#show()
  }

  setMenu(items: readonly TrayItem[]): void {
    this.#menu = items.map(item => this.#entryOf(item))
    this.#show()
  }

  onClick(listener: () => void): void {
    this.#click = listener
  }

  destroy(): void {
    this.#destroyed = true
    void this.#messages.order({ do: 'remove-icon' })
  }

  /** Icon, tip and menu are mostly set together. */
  #show(): void {
    if (this.#waits) return
    this.#waits = true
    queueMicrotask(() => {
      this.#waits = false
      if (this.#destroyed) return
      void this.#messages.order({ do: 'show-icon', icon: this.#icon, tip: this.#tip, menu: this.#menu })
    })
  }

  #entryOf(item: TrayItem): MenuEntry {
    if (item === 'line') return null
    const { label, enabled = true, keys, run } = item
    // An ampersand marks the letter to press, and a tab begins the column of the keys.
    const text = label.replaceAll('&', '&&') + (keys ? `\t${keysLabel(keys)}` : '')
    if (!run) return { id: 0, label: text, enabled }
    const choice = this.#choices.get(label) ?? { id: this.#choices.size + 1, run }
    choice.run = run
    this.#choices.set(label, choice)
    return { id: choice.id, label: text, enabled }
  }
}

function keysLabel(keys: string): string {
  const accelerator = parseAccelerator(keys)
  if (!accelerator) return keys
  const names = [...accelerator.modifiers].map(name => (name === 'Control' ? 'Ctrl' : name))
  return [...names, accelerator.key === 'Escape' ? 'Esc' : accelerator.key].join('+')
}

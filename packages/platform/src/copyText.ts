import { DIALOG_ADDRESS, DialogHome } from './dialogs/DialogHome.ts'
import { html } from './dialogs/markup.ts'
import { BrowserWindow, type Surroundings } from './windows/BrowserWindow.ts'
import { ChannelHub } from './windows/ChannelHub.ts'

/** Puts a text on the clipboard through a page that nobody sees: the browser knows every system's clipboard. */
export async function copyText(
  text: string,
  surroundings: Pick<Surroundings, 'opener' | 'theme'>,
): Promise<void> {
  const home = new DialogHome('Velmora', html`Copied`)
  const window = new BrowserWindow(
    {
      title: 'Velmora',
      width: 200,
      height: 100,
      background: '#ffffff',
      bridgeScript: '',
      devTools: false,
      spellCheck: false,
      frame: 'system',
    },
    { ...surroundings, home, channels: new ChannelHub() },
  )
  try {
    await window.load(DIALOG_ADDRESS)
    await window.page.copy(text)
  } finally {
    window.destroy()
  }
}

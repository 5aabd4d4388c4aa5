import { spawn } from 'node:child_process'
import { isWindows } from '@velmora/ground'
import type { AppWindow, Dialogs } from '../platform.ts'
import { showError } from '../win32/showError.ts'
import type { DialogSurroundings } from './DialogBox.ts'
import type { Wanted } from './PathSearch.ts'

/** Questions to the user, each in a small window of its own. What draws them is read with the first one. */
export function createDialogs(surroundings: DialogSurroundings): Dialogs {
  const ask: Dialogs['ask'] = async (question, over) =>
    (await import('./askQuestion.ts')).askQuestion(question, over, surroundings)
  const pick = async (title: string, wanted: Wanted, over: AppWindow | undefined) =>
    (await import('./pickPath.ts')).pickPath(title, wanted, over, surroundings)

  return {
    ask,
    async errorBox(title, text) {
      console.error(`${title}\n${text}`)
      const [message = '', ...rest] = text.split('\n')
      const detail = rest.join('\n').trim()
      const box = { type: 'info', title, message, detail, buttons: ['Close'], default: 0, cancel: 0 } as const
      // When no window can open, that may be the very error.
      await ask(box).catch(() => showWithoutBrowser(title, text))
    },
    pickFolder: ({ title, mayCreate }, over) => pick(title, { kind: 'folder', mayCreate }, over),
    pickFile: ({ title, filter }, over) => pick(title, { kind: 'file', filter }, over),
  }
}

/** Many desktops have a program for it; on the others the terminal has the text. */
function showWithoutBrowser(title: string, text: string): Promise<void> {
  if (isWindows()) return showError(title, text)
  return new Promise(resolve => {
    const box = spawn('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`], {
      stdio: 'ignore',
    })
    box.on('error', () => resolve())
    box.on('exit', () => resolve())
  })
}

import { spawn } from 'node:child_process'
import { isWindows } from '@velmora/ground'
import type { Dialogs } from '../platform.ts'
import { showError } from '../win32/showError.ts'
import { askQuestion } from './askQuestion.ts'
import type { DialogSurroundings } from './DialogBox.ts'
import { pickPath } from './pickPath.ts'

/** Questions to the user, each in a small window of its own. */
export function createDialogs(surroundings: DialogSurroundings): Dialogs {
  return {
    ask: (question, over) => askQuestion(question, over, surroundings),
    async errorBox(title, text) {
      console.error(`${title}\n${text}`)
      const [message = '', ...rest] = text.split('\n')
      const detail = rest.join('\n').trim()
      const box = { type: 'info', title, message, detail, buttons: ['Close'], default: 0, cancel: 0 } as const
      // When no window can open, that may be the very error.
      await askQuestion(box, undefined, surroundings).catch(() => showWithoutBrowser(title, text))
    },
    pickFolder: ({ title, mayCreate }, over) =>
      pickPath(title, { kind: 'folder', mayCreate }, over, surroundings),
    pickFile: ({ title, filter }, over) => pickPath(title, { kind: 'file', filter }, over, surroundings),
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

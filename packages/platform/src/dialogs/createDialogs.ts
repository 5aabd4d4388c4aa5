import type { AppWindow, Dialogs, Notices } from '../platform.ts'
import type { DialogSurroundings } from './DialogBox.ts'
import type { Wanted } from './PathSearch.ts'
import { showWithoutBrowser } from './showWithoutBrowser.ts'

/** Questions to the user, each in a small window of its own. What draws them is read with the first one. */
export function createDialogs(surroundings: DialogSurroundings, notices: Notices): Dialogs {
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
      await ask(box).catch(() => showWithoutBrowser(title, text, notices))
    },
    pickFolder: ({ title, mayCreate }, over) => pick(title, { kind: 'folder', mayCreate }, over),
    pickFile: ({ title, filter }, over) => pick(title, { kind: 'file', filter }, over),
  }
}

import { spawn } from 'node:child_process'
import { setTimeout } from 'node:timers/promises'
import { isWindows } from '@velmora/ground'
import type { Notices } from '../platform.ts'
import { showError } from '../win32/showError.ts'

/** The desktop has a notification by then, also when this process ends right after. */
const NOTICE_MS = 2000

/**
 * Tells the user something when no browser can draw a window: by the first program for it that the system has, else by
 * a notification. Resolves when the user has closed the box.
 */
export async function showWithoutBrowser(title: string, text: string, notices: Notices): Promise<void> {
  if (isWindows()) return showError(title, text)
  for (const [program = '', ...args] of boxes(title, text)) if (await runs(program, args)) return
  notices.show({ title, body: text, icon: new Uint8Array() }, { click() {}, fail() {} })
  await setTimeout(NOTICE_MS)
}

function boxes(title: string, text: string): readonly (readonly string[])[] {
  if (process.platform === 'darwin') {
    // The texts are the script's arguments and never part of it, so nothing in them can act.
    const script = ['on run texts', 'display alert (item 1 of texts) message (item 2 of texts)', 'end run']
    return [['osascript', ...script.flatMap(line => ['-e', line]), title, text]]
  }
  return [
    ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${text}`],
    ['kdialog', '--title', title, '--error', text],
    // It cuts off whatever is wider than its box.
    ['xmessage', '-center', '-title', title, text.replace(/(.{1,80})(?:[ \n]|$)/g, '$1\n').trimEnd()],
  ]
}

/** False when there is no such program; else it has ended. */
function runs(program: string, args: readonly string[]): Promise<boolean> {
  return new Promise(resolve => {
    const box = spawn(program, args, { stdio: 'ignore' })
    box.on('error', () => resolve(false))
    box.on('exit', () => resolve(true))
  })
}

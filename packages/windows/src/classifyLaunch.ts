import { win32 } from 'node:path'
import { type ActionClass, classifyCommand } from '@velmora/core/tools'

/**
 * What starting a program amounts to. Programs are allowed by their names, so one that a download or another computer
 * may have brought can't pass for an installed one, and neither can a command for the window of its shell.
 */
export function classifyLaunch(path: string, args: readonly string[]): ActionClass {
  const command = classifyCommand(win32.basename(path), args)
  if (args.length > 0 && (command.class !== 'execute' || command.consequential)) return command.class
  return isInstalled(win32.normalize(path)) ? 'navigate' : 'execute'
}

/** Where Windows and installers put programs. Temporary files and Velmora's own downloads lie there, too. */
const INSTALLED =
  /^[a-z]:\\(?:windows|program files(?: \(x86\))?|programdata|users\\[^\\]+\\appdata\\(?:local|roaming)(?!\\(?:temp|velmora)\\))\\/i

/** Windows reads "velmora." as "velmora". */
const DISGUISED = /[. ]\\/

function isInstalled(path: string): boolean {
  return path.toLowerCase() === 'notepad.exe' || (INSTALLED.test(path) && !DISGUISED.test(path))
}

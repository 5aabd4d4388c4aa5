import { win32 } from 'node:path'
import { type ActionClass, classifyCommand } from '@velmora/core/tools'

/**
 * What starting a program amounts to. Programs are allowed by their names, so one that a download or another computer
 * may have brought can't pass for an installed one, and neither can a command for the window of its shell.
 */
export function classifyLaunch(path: string, args: readonly string[]): ActionClass {
  const program = win32.basename(path)
  const command = classifyCommand(program, args)
  const isCommand = command.class !== 'execute' || command.consequential || startsAnother(program, args)
  if (args.length > 0 && isCommand) return command.class
  return isInstalled(win32.normalize(path)) ? 'navigate' : 'execute'
}

/** Whether the program only runs what it is given. Explorer does as a double click would. */
function startsAnother(program: string, args: readonly string[]): boolean {
  if (/^explorer(?:\.exe)?$/i.test(program)) return args.some(arg => STARTED_BY_EXPLORER.test(arg))
  return /^(?:git|node|pyw?|python[\d.]*w?)(?:\.exe)?$/i.test(program)
}

const STARTED_BY_EXPLORER =
  /^[^/].*\.(?:exe|com|scr|pif|msi|bat|cmd|vb[es]|jse?|ws[fh]|hta|lnk|url|reg|cpl|jar|pyw?)["\s.]*$/i

/** Where Windows and installers put programs. Temporary files and Velmora's own downloads lie there, too. */
const INSTALLED =
  /^[a-z]:\\(?:windows|program files(?: \(x86\))?|programdata|users\\[^\\]+\\appdata\\(?:local|roaming)(?!\\(?:temp|velmora)\\))\\/i

/** Windows reads "velmora." as "velmora". */
const DISGUISED = /[. ]\\/

function isInstalled(path: string): boolean {
  return path.toLowerCase() === 'notepad.exe' || (INSTALLED.test(path) && !DISGUISED.test(path))
}

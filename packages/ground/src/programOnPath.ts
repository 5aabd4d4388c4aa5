import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { ifPresent } from './ifPresent.ts'
import { isWindows, systemPath } from './operatingSystem.ts'
import { programFolders } from './programPath.ts'

/** What Windows runs without a shell. */
const RUNNABLE_EXTS = ['.com', '.exe']

/**
 * The file of a program by its bare name, where this user's programs are. Windows itself would first look in the folder
 * where the program is to work, and start what a stranger has put there.
 */
export async function programOnPath(name: string): Promise<string | undefined> {
  const { extname, resolve } = systemPath()
  const names = extname(name) ? [name] : extensions().map(each => name + each)
  for (const folder of await programFolders()) {
    // Programs of other systems have no extension, but the right to be run.
    const plain = resolve(folder, name)
    if (!isWindows() && (await isExecutable(plain)) && !(await isStandIn(plain))) return plain
    for (const each of names) {
      const file = resolve(folder, each)
      if (await isFile(file)) return file
    }
  }
  return undefined
}

/** Whether a file name's ending is one that runs without a shell. */
export function isRunnable(ext: string): boolean {
  return RUNNABLE_EXTS.includes(ext)
}

/** Whether the system runs a file. Windows tells it by the name only. */
export async function isExecutable(file: string): Promise<boolean> {
  const mayRun = access(file, constants.X_OK).then(
    () => true,
    () => false,
  )
  return (await mayRun) && isFile(file)
}

/** Until Apple's developer tools are installed, what macOS has under these names only offers to install them. */
async function isStandIn(file: string): Promise<boolean> {
  if (process.platform !== 'darwin' || !/^\/usr\/bin\/(?:git|python3)$/.test(file)) return false
  const tools = [
    '/Library/Developer/CommandLineTools',
    '/Applications/Xcode.app',
    '/var/db/xcode_select_link',
  ]
  const found = await Promise.all(tools.map(place => ifPresent(stat(place))))
  return found.every(each => each === undefined)
}

/** The system's own order, where it has one. */
function extensions(): readonly string[] {
  const listed = (process.env.PATHEXT ?? '').split(';').map(each => each.trim().toLowerCase())
  const runnable = new Set(listed.filter(isRunnable))
  return runnable.size > 0 ? [...runnable] : RUNNABLE_EXTS
}

async function isFile(path: string): Promise<boolean> {
  const status = await stat(path).catch(() => undefined)
  return status?.isFile() ?? false
}

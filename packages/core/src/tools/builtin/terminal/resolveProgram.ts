import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { isWindows, systemPath } from '@velmora/ground'
import { isFile } from '../files/disk.ts'

/** What runs without a shell. */
const RUNNABLE_EXTS = ['.com', '.exe']

export type ResolvedProgram =
  | { readonly ok: true; readonly file: string }
  /** One sentence for the model. */
  | { readonly ok: false; readonly error: string }

/** Finds the file of a program by its bare name on the search path. Many systems have Python only as "python3". */
export async function resolveProgram(program: string): Promise<ResolvedProgram> {
  const found = await findProgram(program)
  const isOlderName = program.toLowerCase() === 'python' && !isWindows()
  return found.ok || !isOlderName ? found : findProgram('python3')
}

async function findProgram(program: string): Promise<ResolvedProgram> {
  if (/[\\/]|\.\.|^[A-Za-z]:/.test(program)) {
    return { ok: false, error: `"${program}" must be a bare program name, not a path.` }
  }
  const { extname, resolve, delimiter } = systemPath()
  const ext = extname(program)
  if (ext && !isRunnable(ext.toLowerCase())) {
    const error = `Only .exe and .com programs can be run (a shell is not available, so "${ext}" files such as .cmd/.bat/.ps1 are refused).`
    return { ok: false, error }
  }
  const names = ext ? [program] : extensions().map(each => program + each)
  const folders = (process.env.PATH ?? process.env.Path ?? '').split(delimiter).filter(Boolean)
  for (const folder of folders) {
    // Programs of other systems have no extension, but the right to be run.
    const plain = resolve(folder, program)
    if (!isWindows() && (await isExecutable(plain))) return { ok: true, file: plain }
    for (const name of names) {
      // Resolved here, since the program starts in another folder.
      const file = resolve(folder, name)
      if (await isFile(file)) return { ok: true, file }
    }
  }
  return { ok: false, error: `Could not find a runnable program (.exe or .com) named "${program}" on PATH.` }
}

/** Whether the system runs a file. Windows tells it by the name only. */
export async function isExecutable(file: string): Promise<boolean> {
  const mayRun = access(file, constants.X_OK).then(
    () => true,
    () => false,
  )
  return (await mayRun) && isFile(file)
}

/** The system's own order, where it has one. */
function extensions(): readonly string[] {
  const listed = (process.env.PATHEXT ?? '').split(';').map(each => each.trim().toLowerCase())
  const runnable = new Set(listed.filter(isRunnable))
  return runnable.size > 0 ? [...runnable] : RUNNABLE_EXTS
}

function isRunnable(ext: string): boolean {
  return RUNNABLE_EXTS.includes(ext)
}

import { isRunnable, isWindows, programOnPath, systemPath } from '@velmora/ground'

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
  const ext = systemPath().extname(program)
  if (ext && !isRunnable(ext.toLowerCase())) {
    const error = `Only .exe and .com programs can be run (a shell is not available, so "${ext}" files such as .cmd/.bat/.ps1 are refused).`
    return { ok: false, error }
  }
  const file = await programOnPath(program)
  return file
    ? { ok: true, file }
    : { ok: false, error: `Could not find a runnable program (.exe or .com) named "${program}" on PATH.` }
}

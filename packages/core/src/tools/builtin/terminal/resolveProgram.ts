import { isRunnable, isWindows, programOnPath, readPathAgain, systemPath } from '@velmora/ground'

export type ResolvedProgram =
  | { readonly ok: true; readonly file: string }
  /** One sentence for the model. */
  | { readonly ok: false; readonly error: string }

/** Finds the file of a program by its bare name, where this user's programs are. */
export async function resolveProgram(program: string): Promise<ResolvedProgram> {
  if (/[\\/]|\.\.|^[A-Za-z]:/.test(program)) {
    return { ok: false, error: `"${program}" must be a bare program name, not a path.` }
  }
  const ext = systemPath().extname(program)
  if (ext && !isRunnable(ext.toLowerCase())) {
    const error = `Only .exe and .com programs can be run (a shell is not available, so "${ext}" files such as .cmd/.bat/.ps1 are refused).`
    return { ok: false, error }
  }
  // Many systems have Python only by this name.
  const isOlderName = program.toLowerCase() === 'python' && !isWindows()
  const file = (await programOnPath(program)) ?? (isOlderName ? await programOnPath('python3') : undefined)
  if (file) return { ok: true, file }
  // Most people have neither Node.js nor Python, while Velmora comes with the one that it runs on.
  if (/^node(\.exe)?$/i.test(program)) return { ok: true, file: process.execPath }
  readPathAgain()
  const error = `Could not find a runnable program (.exe or .com) named "${program}" on PATH.`
  return { ok: false, error }
}

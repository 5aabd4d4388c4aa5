import { mkdir, readdir, rename } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { RunProgram } from '../hardware/execProbe.ts'
import { RuntimeError } from './RuntimeError.ts'

interface Archives {
  /** The first holds the server, the others libraries for it. */
  readonly archives: readonly string[]
  /** An empty folder to work in. */
  readonly scratch: string
  readonly program: string
  readonly tar: string
  readonly run: RunProgram
}

const EXTRACT_TIMEOUT_MS = 5 * 60_000
const SEARCH_DEPTH = 3

/** Gives the path of the server program, with all its libraries beside it. */
export async function unpackServer({ archives, scratch, program, tar, run }: Archives): Promise<string> {
  let server: string | undefined
  for (const [index, archive] of archives.entries()) {
    const folder = join(scratch, `a${index}`)
    await mkdir(folder, { recursive: true })
    const { ok, error, stderr } = await run(tar, ['-xf', archive, '-C', folder], EXTRACT_TIMEOUT_MS)
    const name = basename(archive)
    if (!ok)
      throw new RuntimeError(
        'extract_failed',
        `Could not extract ${name} (${error ?? stderr.slice(0, 200)}).`,
      )
    const root = await contentRoot(folder)
    if (server) await addMissing(root, dirname(server))
    else server = await findProgram(root, program, SEARCH_DEPTH)
    if (!server) throw new RuntimeError('extract_failed', `${name} has no ${program}.`)
  }
  if (!server) throw new RuntimeError('extract_failed', `There is no ${program} to install.`)
  return server
}

/** Many archives hold a single folder with everything in it. */
async function contentRoot(folder: string): Promise<string> {
  const [only, ...others] = await readdir(folder, { withFileTypes: true })
  return only?.isDirectory() && others.length === 0 ? join(folder, only.name) : folder
}

async function findProgram(folder: string, program: string, depth: number): Promise<string | undefined> {
  const entries = await readdir(folder, { withFileTypes: true })
  const found = entries.find(entry => entry.isFile() && entry.name.toLowerCase() === program.toLowerCase())
  if (found) return join(folder, found.name)
  if (depth === 0) return undefined
  for (const entry of entries) {
    const below = entry.isDirectory() && (await findProgram(join(folder, entry.name), program, depth - 1))
    if (below) return below
  }
  return undefined
}

async function addMissing(from: string, to: string): Promise<void> {
  const there = new Set(await readdir(to))
  for (const name of await readdir(from)) {
    if (!there.has(name)) await rename(join(from, name), join(to, name))
  }
}

import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '@velmora/ground/testing'

const program = fileURLToPath(new URL('./llamaServer.cjs', import.meta.url))

/** How the played server behaves with a model. */
export interface ServerScript {
  readonly loadMs?: number
  readonly maxContext?: number
  readonly crashes?: number
  readonly crash?: string
  readonly failureOnCard?: string
  readonly failure?: string
  readonly diesInAnswer?: boolean
  readonly hangs?: boolean
  readonly answer?: string
  readonly answers?: readonly PlayedAnswer[]
}

/** One answer, as llama.cpp tells it, or the words of a failure. */
export interface PlayedAnswer {
  readonly message?: { readonly content?: string; readonly reasoning_content?: string }
  readonly finish?: 'stop' | 'length'
  readonly error?: string
}

/** What it says of itself. */
export interface ServerBuild {
  readonly build?: number
  readonly devices?: readonly string[]
}

/** Puts the played server into a folder, where it behaves like llama.cpp's own program. */
export function standInServer(folder = temporaryFolder(), build: ServerBuild = {}) {
  mkdirSync(folder, { recursive: true })
  const serverPath = join(folder, 'llama-server')
  copyFileSync(program, serverPath)
  writeFileSync(join(folder, 'build.json'), JSON.stringify(build))
  const log = join(folder, 'runs.log')
  const looks = join(folder, 'looks.log')
  return {
    serverPath,
    /** The arguments of each launch so far. */
    runs: (): readonly Readonly<Record<string, string>>[] =>
      existsSync(log)
        ? readFileSync(log, 'utf8')
            .trim()
            .split('\n')
            .map(line => JSON.parse(line))
        : [],
    /** How often it was started only to list the graphics cards. */
    looks: (): number => (existsSync(looks) ? readFileSync(looks, 'utf8').length : 0),
  }
}

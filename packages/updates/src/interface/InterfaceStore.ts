import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifPresent, isRecord, type Logger, renameWhenFree } from '@velmora/ground'
import { type BundleFile, isBuildNumber, isSafeUiPath, type UiBundle } from './bundleManifest.ts'

/** What has to hold of a stored build before it is served. Who signed it was checked before it was stored. */
export type StoredBuild = Pick<UiBundle, 'build' | 'bridge' | 'files'> & { readonly channel: unknown }

const MAX_BAD = 50
const PARTIAL = '.partial-'

/**
 * Downloaded builds of the interface, each in a folder named by its number, and the numbers of those that failed here.
 * Reading is synchronous: the window waits for it.
 */
export class InterfaceStore {
  readonly #dir: string
  readonly #log: Logger

  constructor(dir: string, log: Logger) {
    this.#dir = dir
    this.#log = log
  }

  /** The newest first, whole or not. */
  builds(): readonly number[] {
    let names: readonly string[] = []
    try {
      names = readdirSync(this.#dir)
    } catch {
      // Nothing was ever stored.
    }
    return names
      .filter(name => /^\d{12}$/.test(name))
      .map(Number)
      .filter(isBuildNumber)
      .sort((a, b) => b - a)
  }

  filesOf(build: number): string {
    return join(this.#dir, String(build), 'files')
  }

  /** Nothing unless every file of the build is there as it was stored. */
  read(build: number): StoredBuild | undefined {
    try {
      const manifest: unknown = JSON.parse(
        readFileSync(join(this.#dir, String(build), 'manifest.json'), 'utf8'),
      )
      const body = isRecord(manifest) && isRecord(manifest.body) ? manifest.body : {}
      const { bridge, files, channel } = body
      if (body.build !== build || typeof bridge !== 'number' || !Array.isArray(files)) return undefined
      const folder = this.filesOf(build)
      return files.every(file => isIntact(folder, file)) ? { build, bridge, files, channel } : undefined
    } catch {
      return undefined
    }
  }

  /** Puts a build in its place once `fill` has written all its files into the folder it is given. One at a time. */
  async add(build: number, manifest: unknown, fill: (folder: string) => Promise<void>): Promise<void> {
    await this.#removePartials()
    const partial = join(this.#dir, `${PARTIAL}${build}-${randomBytes(4).toString('hex')}`)
    const folder = join(this.#dir, String(build))
    try {
      await mkdir(join(partial, 'files'), { recursive: true })
      await fill(join(partial, 'files'))
      await writeFile(join(partial, 'manifest.json'), `${JSON.stringify(manifest)}\n`)
      await rm(folder, { recursive: true, force: true })
      await renameWhenFree(partial, folder)
    } finally {
      await rm(partial, { recursive: true, force: true })
    }
  }

  remove(build: number): void {
    try {
      rmSync(join(this.#dir, String(build)), { recursive: true, force: true })
    } catch (error) {
      this.#log.warn(`live UI: could not remove build ${build}: ${error}`)
    }
  }

  readBad(): ReadonlySet<number> {
    try {
      const state: unknown = JSON.parse(readFileSync(this.#stateFile(), 'utf8'))
      const bad = isRecord(state) && Array.isArray(state.bad) ? state.bad : []
      return new Set(bad.filter(isBuildNumber))
    } catch {
      return new Set()
    }
  }

  writeBad(bad: ReadonlySet<number>): void {
    const kept = [...bad].sort((a, b) => a - b).slice(-MAX_BAD)
    const draft = `${this.#stateFile()}.tmp`
    try {
      mkdirSync(this.#dir, { recursive: true })
      writeFileSync(draft, `${JSON.stringify({ bad: kept })}\n`)
      renameSync(draft, this.#stateFile())
    } catch (error) {
      this.#log.warn(`live UI: could not record a bad build: ${error}`)
    }
  }

  /** A download that was cut by the end of the process could not tidy up. */
  async #removePartials(): Promise<void> {
    for (const name of (await ifPresent(readdir(this.#dir))) ?? [])
      if (name.startsWith(PARTIAL)) await rm(join(this.#dir, name), { recursive: true, force: true })
  }

  #stateFile(): string {
    return join(this.#dir, 'state.json')
  }
}

export async function writeBundleFile(folder: string, path: string, content: Uint8Array): Promise<void> {
  const target = join(folder, path)
  await mkdir(dirname(target), { recursive: true })
  await writeFile(target, content)
}

export function matches(content: Uint8Array, { sha256 }: Pick<BundleFile, 'sha256'>): boolean {
  return createHash('sha256').update(content).digest('hex') === sha256
}

function isIntact(folder: string, file: unknown): file is BundleFile {
  if (!isRecord(file) || !isSafeUiPath(file.path) || typeof file.sha256 !== 'string') return false
  const path = join(folder, file.path)
  return statSync(path).size === file.size && matches(readFileSync(path), { sha256: file.sha256 })
}

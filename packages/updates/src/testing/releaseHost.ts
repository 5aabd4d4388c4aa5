import { mkdtempSync } from 'node:fs'
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, sep } from 'node:path'
import { type FileHost, startFileHost } from '@velmora/download/testing'
import { DOWNLOAD_ORIGIN } from '../downloadHost.ts'
import { publishInterface } from '../publishing/publishInterface.ts'
import { type NewRelease, publishRelease } from '../publishing/publishRelease.ts'
import { createSigningKey, type SigningKey } from '../publishing/SigningKey.ts'
import type { Channel } from '../signedManifest.ts'

export interface ReleaseHost {
  readonly key: SigningKey
  readonly files: FileHost
  readonly fetch: (url: string, init: RequestInit) => Promise<Response>
  /** Publishes a release whose installer has this content, as `npm run release` does. */
  release(version: string, installer: Uint8Array, rest?: Partial<NewRelease>): Promise<void>
  /** Publishes the pages of a folder. */
  interface(pages: string, channel?: Channel): Promise<number>
  close(): Promise<void>
}

/** The download host on this computer. It serves what is published with a key of its own, under the real addresses. */
export async function startReleaseHost(): Promise<ReleaseHost> {
  const files = await startFileHost()
  const key = await createSigningKey('test')
  const folder = mkdtempSync(join(tmpdir(), 'velmora-releases-'))
  const out = join(folder, 'host')
  const publication = { out, origin: DOWNLOAD_ORIGIN, channel: 'stable', key, trusted: [key] } as const
  const serve = async () => {
    for (const entry of await readdir(out, { recursive: true, withFileTypes: true })) {
      if (!entry.isFile()) continue
      const path = join(entry.parentPath, entry.name)
      files.add(path.slice(out.length).replaceAll(sep, '/'), await readFile(path))
    }
  }
  return {
    key,
    files,
    fetch: (url, init) => fetch(url.replace(DOWNLOAD_ORIGIN, files.origin), init),
    async release(version, installer, rest) {
      const file = join(folder, 'installer')
      await writeFile(file, installer)
      const installers = { 'win32-x64': file, 'darwin-arm64': file }
      const release = { version, notes: [`New in ${version}.`], minimumFrom: '0.1.0', installers, ...rest }
      await publishRelease(release, publication)
      await serve()
    },
    async interface(pages, channel = 'stable') {
      const build = await publishInterface(pages, { ...publication, channel })
      await serve()
      return build
    },
    async close() {
      await files.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

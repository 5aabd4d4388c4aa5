import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { FileHost } from '@velmora/download/testing'
import { temporaryFolder } from '@velmora/ground/testing'
import type { RuntimeAsset } from '../types/index.ts'
import { type ServerBuild, standInServer } from './standInServer.ts'

/** An archive with the played server in a folder of its own, as llama.cpp's releases have it. */
export function serverArchive(host: FileHost, name: string, build: ServerBuild = {}): RuntimeAsset {
  const folder = temporaryFolder()
  standInServer(join(folder, 'llama-b11960/bin'), build)
  return pack(host, name, folder)
}

/** An archive of other files, by their paths. */
export function archiveOf(
  host: FileHost,
  name: string,
  files: Readonly<Record<string, string>>,
): RuntimeAsset {
  const folder = temporaryFolder()
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
  return pack(host, name, folder)
}

/** An archive of a folder's content. */
export function pack(host: FileHost, name: string, folder: string): RuntimeAsset {
  const archive = join(temporaryFolder(), name)
  execFileSync('tar', ['-czf', archive, '-C', folder, '.'])
  const content = readFileSync(archive)
  return {
    name,
    url: host.add(`/${name}`, content),
    sizeBytes: content.length,
    sha256: createHash('sha256').update(content).digest('hex'),
  }
}

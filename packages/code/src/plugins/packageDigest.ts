import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { digestOf, sha256Hex } from '@velmora/ground'

/** More than any formatter has. Of further files only their names count. */
const MAX_FILES = 1_000

interface Read {
  readonly stamp: string
  readonly digest: string
}

/** A package has some megabytes, and each save asks for it. */
const read = new Map<string, Read>()

/** Another one as soon as a file of an installed package has changed. */
export async function packageDigest(folder: string): Promise<string> {
  const names = (await readdir(folder, { recursive: true })).sort()
  const digests = names.slice(0, MAX_FILES).map(name => fileDigest(join(folder, name)))
  return digestOf([names, await Promise.all(digests)])
}

async function fileDigest(path: string): Promise<string> {
  const status = await stat(path).catch(() => undefined)
  if (!status?.isFile()) return ''
  const stamp = [status.ino, status.size, status.mtimeMs, status.ctimeMs].join()
  const known = read.get(path)
  if (known?.stamp === stamp) return known.digest
  const digest = sha256Hex(await readFile(path, 'latin1'))
  if (read.size > 10 * MAX_FILES) read.clear()
  read.set(path, { stamp, digest })
  return digest
}

import { type BigIntStats, lstatSync, readdirSync } from 'node:fs'
import { isMissing, systemPath, TimeSlice } from '@velmora/ground'

interface Listing {
  readonly stamp: string
  readonly folders: readonly string[]
  readonly strange: readonly string[]
}

/** A repository has some hundred folders; of those with very many, what was read last is read again. */
const MAX_KEPT = 50_000
/** As coarse as the times of some drives are: a folder that changed just now may change again unseen. */
const SETTLED_NS = 2_000_000_000n
const kept = new Map<string, Listing>()

/**
 * Everything in a folder, at any depth, that is neither a folder nor an ordinary file, but a link, a pipe or a device.
 * A folder that hasn't changed is read once. Fails where one can't be read, since git could still open what it knows by
 * name. Folders in `seen` are left out, and the others added.
 */
export async function strangeIn(
  top: string,
  seen: Set<string>,
  isEntered: (folder: string) => boolean,
): Promise<readonly string[]> {
  const { join } = systemPath()
  const slice = new TimeSlice()
  const found: string[] = []
  const folders = [top]
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    if (seen.has(folder)) continue
    seen.add(folder)
    await slice.pause()
    const listing = list(folder)
    found.push(...listing.strange.map(name => join(folder, name)))
    folders.push(...listing.folders.map(name => join(folder, name)).filter(isEntered))
  }
  return found
}

const NOTHING = { stamp: '', folders: [], strange: [] }

function list(folder: string): Listing {
  try {
    const status = lstatSync(folder, { bigint: true })
    if (!status.isDirectory()) return NOTHING
    const stamp = stampOf(status)
    const known = kept.get(folder)
    if (known?.stamp === stamp) return known
    const entries = readdirSync(folder, { withFileTypes: true })
    const folders = entries.filter(entry => entry.isDirectory()).map(({ name }) => name)
    // Nobody can open a socket as a file.
    const isPlain = (entry: (typeof entries)[number]) =>
      entry.isFile() || entry.isDirectory() || entry.isSocket()
    const strange = entries.filter(entry => !isPlain(entry)).map(({ name }) => name)
    const listing = { stamp, folders, strange }
    if (kept.size >= MAX_KEPT) kept.clear()
    if (BigInt(Date.now()) * 1_000_000n - status.ctimeNs > SETTLED_NS) kept.set(folder, listing)
    return listing
  } catch (error) {
    // Git itself takes its folders away while it works.
    if (isMissing(error)) return NOTHING
    throw error
  }
}

function stampOf({ ino, mtimeNs, ctimeNs }: BigIntStats): string {
  return `${ino} ${mtimeNs} ${ctimeNs}`
}

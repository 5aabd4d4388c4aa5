import { lstatSync, readdirSync } from 'node:fs'
import { isMissing, systemPath, TimeSlice } from '@velmora/ground'

/** Something in a git folder, and the entry of that folder which it is or lies in. */
export interface Part {
  readonly place: string
  readonly entry: string
}

interface Listing {
  readonly stamp: string
  readonly folders: readonly string[]
  readonly strange: readonly string[]
}

/** A repository has some hundred folders; of those with very many, what was read last is read again. */
const MAX_KEPT = 50_000
/** As coarse as the times of some drives are: a folder that changed just now may change again unseen. */
const SETTLED_MS = 2_000
const kept = new Map<string, Listing>()

/**
 * Everything in a git folder, at any depth, that is neither a folder nor an ordinary file, but a link, a pipe or a device.
 * With `entry`, the folder only stands for that one. A folder that hasn't changed is read once. Fails where one can't be
 * read, since git could still open what it knows by name. Folders in `seen` are left out, and the others added.
 */
export async function strangeIn(
  top: string,
  entry: string | undefined,
  seen: Set<string>,
  isEntered: (folder: Part) => boolean,
): Promise<readonly Part[]> {
  const { basename } = systemPath()
  const slice = new TimeSlice()
  const found: Part[] = []
  const folders = [{ place: top, entry }]
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    if (seen.has(folder.place)) continue
    seen.add(folder.place)
    await slice.pause()
    const partOf = (place: string) => ({ place, entry: folder?.entry ?? basename(place) })
    const { folders: inside, strange } = list(folder.place)
    for (const place of strange) found.push(partOf(place))
    for (const place of inside) {
      const part = partOf(place)
      if (isEntered(part)) folders.push(part)
    }
  }
  return found
}

const NOTHING = { stamp: '', folders: [], strange: [] }

function list(folder: string): Listing {
  try {
    const status = lstatSync(folder)
    if (!status.isDirectory()) return NOTHING
    const stamp = `${status.ino} ${status.mtimeMs} ${status.ctimeMs}`
    const known = kept.get(folder)
    if (known?.stamp === stamp) return known
    const folders: string[] = []
    const strange: string[] = []
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const place = systemPath().join(folder, entry.name)
      // Windows lists files that are only in the cloud as links.
      const isPlain = entry.isFile() || entry.isDirectory()
      const kind = isPlain ? entry : lstatSync(place, { throwIfNoEntry: false })
      if (kind?.isDirectory()) folders.push(place)
      // Nobody can open a socket as a file.
      else if (kind && !kind.isFile() && !kind.isSocket()) strange.push(place)
    }
    const listing = { stamp, folders, strange }
    if (kept.size >= MAX_KEPT) kept.clear()
    if (Date.now() - status.ctimeMs > SETTLED_MS) kept.set(folder, listing)
    return listing
  } catch (error) {
    // Git itself takes its folders away while it works.
    if (isMissing(error)) return NOTHING
    throw error
  }
}

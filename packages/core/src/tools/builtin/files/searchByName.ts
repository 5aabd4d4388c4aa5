import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { systemPath } from '@velmora/ground'
import { type EntryType, typeOf } from './disk.ts'
import type { SearchPattern } from './searchPattern.ts'

/** Their own names are found, their contents are not searched. */
const SKIP_DIRS = new Set([
  'node_modules',
  '.git',
  '.hg',
  '.svn',
  '.cache',
  '$recycle.bin',
  'system volume information',
])

/** Reading several folders at once is several times faster than one after another. */
const READ_AHEAD = 16

/** A folder may hold very many names and a pattern be slow. Others get their turn after this time. */
const MOST_AT_ONCE_MS = 10

interface SearchLimits {
  readonly matches: number
  readonly visits: number
  readonly signal: AbortSignal
}

interface SearchOutcome {
  readonly matches: readonly { readonly path: string; readonly type: EntryType }[]
  /** The search ended at a limit, so there may be more. */
  readonly truncated: boolean
}

/** Finds what lies below a folder by name, the nearest first. Links are found but never followed. */
export async function searchByName(
  start: string,
  pattern: SearchPattern,
  limits: SearchLimits,
): Promise<SearchOutcome> {
  const { join } = systemPath()
  const matches: { path: string; type: EntryType }[] = []
  const folders = [start]
  const reading: Promise<Dirent[]>[] = []
  let asked = 0
  let visits = 0
  let pausedAt = performance.now()
  for (const folder of folders) {
    if (limits.signal.aborted) break
    for (const next of folders.slice(asked, asked + READ_AHEAD - reading.length)) {
      reading.push(readdir(next, { withFileTypes: true }).catch(() => []))
      asked++
    }
    for (const entry of (await reading.shift()) ?? []) {
      if (performance.now() - pausedAt > MOST_AT_ONCE_MS) {
        await setImmediate()
        if (limits.signal.aborted) break
        pausedAt = performance.now()
      }
      if (++visits >= limits.visits) return { matches, truncated: true }
      // Names from a Mac have their accents as characters of their own.
      if (pattern.test(entry.name.normalize(), folder)) {
        matches.push({ path: join(folder, entry.name), type: typeOf(entry) })
        if (matches.length >= limits.matches) return { matches, truncated: true }
      }
      if (entry.isDirectory() && !entry.name.startsWith('.') && !SKIP_DIRS.has(entry.name.toLowerCase())) {
        folders.push(join(folder, entry.name))
      }
    }
  }
  return { matches, truncated: false }
}

import { lstatSync } from 'node:fs'
import { isWindows, systemPath } from '@velmora/ground'

/**
 * Whether a word of a command names a file or folder that is there, or could be one that nobody may look for: Windows signs
 * the user in wherever it only looks at a share, and any link can lead to one.
 */
export function isFileThere(folder: string, word: string): boolean {
  const { isAbsolute, parse, sep } = systemPath()
  const parts = word.split(/[\\/]/)
  if (isAbsolute(word) || parts.includes('..')) return true
  const { root } = parse(folder)
  const isShare = isWindows() && !/^[a-z]:\\$/i.test(root)
  return (
    isShare || (isWindows() && hasLink(root, folder.slice(root.length).split(sep))) || isThere(folder, parts)
  )
}

function hasLink(top: string, parts: readonly string[]): boolean {
  return walk(top, parts) === 'link'
}

function isThere(top: string, parts: readonly string[]): boolean {
  return walk(top, parts) !== 'nothing'
}

function walk(top: string, parts: readonly string[]): 'link' | 'nothing' | 'there' {
  let place = top
  for (const part of parts) {
    place = systemPath().join(place, part)
    const status = lstatSync(place, { throwIfNoEntry: false })
    if (!status) return 'nothing'
    if (status.isSymbolicLink()) return 'link'
  }
  return 'there'
}

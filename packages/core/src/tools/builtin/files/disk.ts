import type { Dirent, Stats } from 'node:fs'
import { type FileHandle, stat } from 'node:fs/promises'

export type EntryType = 'symlink' | 'directory' | 'file' | 'other'

/** A link counts as a link, whatever it leads to. */
export function typeOf(entry: Dirent): EntryType {
  if (entry.isSymbolicLink()) return 'symlink'
  if (entry.isDirectory()) return 'directory'
  return entry.isFile() ? 'file' : 'other'
}

export async function isFolder(path: string): Promise<boolean> {
  return (await statusOf(path))?.isDirectory() ?? false
}

export async function isFile(path: string): Promise<boolean> {
  return (await statusOf(path))?.isFile() ?? false
}

function statusOf(path: string): Promise<Stats | undefined> {
  return stat(path).catch(() => undefined)
}

/** Fewer bytes than asked for come back only when the file ends before. */
export async function readPart(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const buffer = Buffer.alloc(length)
  let filled = 0
  while (filled < length) {
    const { bytesRead } = await file.read(buffer, filled, length - filled, start + filled)
    if (bytesRead === 0) break
    filled += bytesRead
  }
  return buffer.subarray(0, filled)
}

import { Text } from '@codemirror/state'
import type { FileVersion } from '../../../src/shared/bridge/index.ts'

/** A file's text as the editor works on it, and the version that it has on the disk. */
export interface DiskFile {
  readonly text: Text
  readonly version: FileVersion
  /** When it was changed last; none for what was only written. */
  readonly mtime?: number
}

/** With line feeds only: whoever writes the file gives its lines the ends that they had. */
export const textOf = (content: string): Text => Text.of(content.replaceAll('\r\n', '\n').split('\n'))

/** Why there is no text: the file has not changed since the known time, it is gone, or an editor can't show it. */
export type NoText = 'unchanged' | 'gone' | 'unreadable'

export async function readDisk(path: string, known?: number): Promise<DiskFile | NoText> {
  try {
    const file = await velmora.code('read', { path, ...(known && { known }) })
    const { content, version, mtime, binary, tooLarge } = file
    if (content === null) return binary || tooLarge ? 'unreadable' : 'unchanged'
    return { text: textOf(content), version, mtime }
  } catch {
    const isGone = await velmora.code('isGone', { path }).catch(() => false)
    return isGone ? 'gone' : 'unreadable'
  }
}

/** Where it doesn't matter why there is none. */
export async function readText(path: string): Promise<DiskFile | null> {
  const disk = await readDisk(path)
  return typeof disk === 'string' ? null : disk
}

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

/** None when there is no such file, none that an editor could show, or none that has changed since the known time. */
export async function readDisk(path: string, known?: number): Promise<DiskFile | null> {
  try {
    const { content, version, mtime } = await velmora.code('read', { path, ...(known && { known }) })
    return content === null ? null : { text: textOf(content), version, mtime }
  } catch {
    return null
  }
}

import { Text } from '@codemirror/state'
import type { FileVersion } from '../../../src/shared/bridge/index.ts'

/** A file's text as the editor works on it, and the version that it has on the disk. */
export interface DiskFile {
  readonly text: Text
  readonly version: FileVersion
}

/** With line feeds only: whoever writes the file gives its lines the ends that they had. */
export const textOf = (content: string): Text => Text.of(content.replaceAll('\r\n', '\n').split('\n'))

/** None when there is no such file, or no text in it that an editor could show. */
export async function readDisk(path: string): Promise<DiskFile | null> {
  try {
    const { content, version } = await velmora.code('read', { path })
    return content === null ? null : { text: textOf(content), version }
  } catch {
    return null
  }
}

import { Text } from '@codemirror/state'

/** A file's text as the editor works on it, and what it takes to write it back as it was. */
export interface DiskText {
  readonly text: Text
  /** Most lines end in CR LF; the text has line feeds in their place. */
  readonly crlf: boolean
}

export function parseText(content: string): DiskText {
  const feeds = content.split('\n').length - 1
  const crlf = (content.split('\r\n').length - 1) * 2 > feeds
  return { text: Text.of((crlf ? content.replaceAll('\r\n', '\n') : content).split('\n')), crlf }
}

export const contentOf = ({ text, crlf }: DiskText): string =>
  text.sliceString(0, undefined, crlf ? '\r\n' : '\n')

/** None when there is no such file, or no text in it that an editor could show. */
export async function readText(path: string): Promise<DiskText | null> {
  try {
    const { content } = await velmora.code('read', { path })
    return content === null ? null : parseText(content)
  } catch {
    return null
  }
}

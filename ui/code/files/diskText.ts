import { Text } from '@codemirror/state'

/** A file's text as the editor works on it, and what it takes to write it back as it was. */
export interface DiskText {
  readonly text: Text
  readonly format: TextFormat
}

export interface TextFormat {
  /** Most lines end in CR LF; the text has line feeds in their place. */
  readonly crlf: boolean
  /** The file begins with a byte order mark. In the text, one could type before it. */
  readonly mark: boolean
}

const MARK = '\ufeff'

export function parseText(content: string): DiskText {
  const feeds = content.split('\n').length - 1
  const crlf = (content.split('\r\n').length - 1) * 2 > feeds
  const mark = content.startsWith(MARK)
  const text = mark ? content.slice(1) : content
  return {
    text: Text.of((crlf ? text.replaceAll('\r\n', '\n') : text).split('\n')),
    format: { crlf, mark },
  }
}

export const contentOf = ({ text, format: { crlf, mark } }: DiskText): string =>
  (mark ? MARK : '') + text.sliceString(0, undefined, crlf ? '\r\n' : '\n')

/** None when there is no such file, or no text in it that an editor could show. */
export async function readText(path: string): Promise<DiskText | null> {
  try {
    const { content } = await velmora.code('read', { path })
    return content === null ? null : parseText(content)
  } catch {
    return null
  }
}

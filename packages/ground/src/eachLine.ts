import type { Readable } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'

/**
 * Hears a stream line by line, the last one also when it has no end. Node's own reader won't do for JSON in lines: it
 * also breaks at characters that JSON may contain.
 */
export function eachLine(stream: Readable, onLine: (line: string) => void): void {
  const decoder = new StringDecoder('utf8')
  // Joined only at the line's end, which may come after thousands of pieces.
  let pieces: string[] = []
  const hear = () => onLine(pieces.join('').replace(/\r$/, ''))
  stream.on('data', (bytes: Buffer) => {
    const [first = '', ...others] = decoder.write(bytes).split('\n')
    pieces.push(first)
    for (const next of others) {
      hear()
      pieces = [next]
    }
  })
  stream.on('end', () => {
    if (pieces.some(piece => piece !== '')) hear()
  })
}

import { closeSync, openSync, readSync } from 'node:fs'
import { join } from 'node:path'
import { READ_AT_ONCE, TimeSlice } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { SearchMatch, SearchResult } from '../types/index.ts'
import { projectFiles } from './projectFiles.ts'
import { requiredText } from './requiredText.ts'
import { MAX_READ, textIn } from './text.ts'
import { withTimeLimit } from './withTimeLimit.ts'

export interface SearchOptions {
  readonly regex?: boolean
  readonly caseSensitive?: boolean
}

export const MAX_MATCHES = 2_000
const LONG_LINE = 400
const KEPT_BEFORE = 120
const KEPT_FROM = 280

/** The first match of each line, in all text files below a folder. */
export async function search(root: string, query: string, options: SearchOptions): Promise<SearchResult> {
  const { regex = false } = options
  const pattern = patternOf(query, options)
  const required = regex ? patternOf(requiredText(query), { ...options, regex: false }) : pattern
  const { files, truncated } = await projectFiles(root)
  const matches: SearchMatch[] = []
  const buffer = Buffer.allocUnsafeSlow(MAX_READ + 1)
  const slice = new TimeSlice()
  let next = 0
  while (next < files.length && matches.length < MAX_MATCHES) {
    const texts: [path: string, text: string][] = []
    do {
      const path = files[next++] ?? ''
      const text = textAt(join(root, path), buffer)
      // Words that are nowhere in a text are in none of its lines; for most files this is all.
      if (text !== undefined && required.test(text)) texts.push([path, text])
    } while (next < files.length && !slice.over)
    const look = () => {
      for (const [path, text] of texts) addMatches(matches, path, text, pattern)
    }
    if (regex) withTimeLimit(look)
    else look()
    await slice.pause()
  }
  return { matches, truncated: truncated || matches.length >= MAX_MATCHES }
}

function patternOf(query: string, { regex, caseSensitive }: SearchOptions): RegExp {
  const source = regex ? query : query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  try {
    return new RegExp(source, caseSensitive ? '' : 'i')
  } catch {
    throw new InvalidInput('That is not a valid regular expression.')
  }
}

/** Nothing for a file that is binary, too large or can't be read. */
function textAt(path: string, buffer: Buffer): string | undefined {
  let file: number | undefined
  try {
    file = openSync(path, READ_AT_ONCE)
    const length = readSync(file, buffer, 0, buffer.length, 0)
    const content = buffer.subarray(0, length)
    return length > MAX_READ ? undefined : textIn(content)
  } catch {
    return undefined
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

function addMatches(matches: SearchMatch[], path: string, text: string, pattern: RegExp): void {
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (matches.length >= MAX_MATCHES) return
    const at = line.search(pattern)
    if (at >= 0) matches.push({ path, line: index + 1, col: at + 1, text: around(line, at) })
  }
}

function around(line: string, at: number): string {
  return line.length > LONG_LINE ? line.slice(Math.max(at - KEPT_BEFORE, 0), at + KEPT_FROM) : line
}

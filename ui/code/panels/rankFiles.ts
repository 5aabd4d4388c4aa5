import { normaliseForSearch, scoreWords, wordsOf } from '../../text/index.ts'
import { nameOf, plainPath } from '../files/paths.ts'

const MAX_RESULTS = 40

/** What is searched for, and the line if one follows as in "fork.c:120" or, with a column, "fork.c:120:5". */
export function placeIn(query: string): { readonly name: string; readonly line?: number } {
  const [, name = query, line] = /^(.+?):(\d+)(?::\d*)?:?$/.exec(query.trim()) ?? []
  return line === undefined ? { name } : { name, line: Number(line) }
}

/** The files that a query means most likely. A match in the name weighs more than one in the folders. */
export function rankFiles(files: readonly string[], query: string): readonly string[] {
  if (!query.trim()) return files.slice(0, MAX_RESULTS)
  const words = wordsOf(query)
  const written = `/${plainPath(query.trim())}`.toLowerCase()
  /** Whoever writes the end of a path as it is means that file; a whole path is the shortest that ends so. */
  const isWritten = (path: string) => `/${path}`.toLowerCase().endsWith(written)
  const found: { readonly path: string; readonly score: number }[] = []
  for (const [at, texts] of textsOf(files).entries()) {
    const score = scoreWords(words, texts)
    const path = files[at] ?? ''
    if (score > 0) found.push({ path, score: isWritten(path) ? Number.MAX_VALUE : score })
  }
  return found
    .sort((a, b) => b.score - a.score || a.path.length - b.path.length)
    .slice(0, MAX_RESULTS)
    .map(({ path }) => path)
}

const known = new WeakMap<readonly string[], readonly (readonly string[])[]>()

/** By what each file is found; made once for all that is typed. */
function textsOf(files: readonly string[]): readonly (readonly string[])[] {
  const texts = known.get(files) ?? files.map(path => [nameOf(path), path].map(normaliseForSearch))
  known.set(files, texts)
  return texts
}

import { normaliseForSearch, scoreWords, wordsOf } from '../../text/index.ts'
import { nameOf } from '../files/paths.ts'

const MAX_RESULTS = 40

/** The files that a query means most likely. A match in the name weighs more than one in the folders. */
export function rankFiles(files: readonly string[], query: string): readonly string[] {
  if (!query.trim()) return files.slice(0, MAX_RESULTS)
  const words = wordsOf(query)
  const found: { readonly path: string; readonly score: number }[] = []
  for (const [at, texts] of textsOf(files).entries()) {
    const score = scoreWords(words, texts)
    if (score > 0) found.push({ path: files[at] ?? '', score })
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

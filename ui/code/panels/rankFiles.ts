import { fuzzyScore } from '../../text/index.ts'
import { nameOf } from '../files/paths.ts'

const MAX_RESULTS = 40

/** The files that a query means most likely. A match in the name weighs more than one in the folders. */
export function rankFiles(files: readonly string[], query: string): readonly string[] {
  if (!query.trim()) return files.slice(0, MAX_RESULTS)
  return files
    .map(path => ({ path, score: fuzzyScore(query, [nameOf(path), path]) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.path.length - b.path.length)
    .slice(0, MAX_RESULTS)
    .map(({ path }) => path)
}

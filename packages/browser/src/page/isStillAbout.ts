import type { Question } from '../foresight/Foreseer.ts'
import { SAYS } from '../foresight/openedFrom.ts'
import { isSameMeanwhile } from '../session/isSameMeanwhile.ts'

/**
 * Whether a step still does what the user was asked about, by all that its question told of it. Many a page takes away a row
 * before its site has heard of that, and chooses the next.
 */
export function isStillAbout(before: Question, now: Question): boolean {
  const lines = (now.details ?? []).map(lineOf)
  const named = (before.details ?? []).filter(({ label, folds }) => label !== SAYS && !folds)
  return named.every(each => lines.some(line => isSameMeanwhile(lineOf(each), line, WAITED_MS)))
}

/** The user may take a night. */
const WAITED_MS = 86_400_000

function lineOf({ label, value }: NonNullable<Question['details']>[number]): string {
  return `${label}: ${value}`
}

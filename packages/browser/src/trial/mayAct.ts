import { GRAVE_PARTS, GRAVE_WORDS, TOLD_WORDS } from '../consequence/addressWords.ts'
import type { wordsOf } from '../consequence/linkAddress.ts'

/**
 * Whether asking for an address may do something. Most hold no word that could, so that only a few have to wait until
 * `onlyReads` has judged them. Runs in the automation server, and gets there as its own source text.
 */
export function mayAct(
  url: string,
  isPart: boolean,
  { parts, words }: typeof ACTING,
  split: typeof wordsOf,
): boolean {
  const [path = ''] = url.split(/[?#]/)
  const file =
    /\.(?:css|m?js|json|map|svg|png|jpe?g|gif|webp|avif|ico|bmp|woff2?|[ot]tf|eot|mp[34]|m4a|webm|og[gv]|wav|vtt)$/i
  // A part of the page that is kept as a file may be called so.
  if (isPart && file.test(path)) return false
  const said = split(url.replace(/%[\da-f]{2}/gi, ' '))
  return said.some(word => words.includes(word) || parts.some(part => word.includes(part)))
}

/** What can make an address act: wherever it stands in a word of it, or as a word of its own. */
export const ACTING = {
  parts: wordsIn(GRAVE_PARTS),
  words: [...wordsIn(GRAVE_WORDS), ...wordsIn(TOLD_WORDS)],
}

function wordsIn(table: typeof GRAVE_PARTS): readonly string[] {
  return table.flatMap(([, words]) => words)
}

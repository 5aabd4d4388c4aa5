import { normalizeLabel } from '../consequence/phrases.ts'
import { ASSURING } from '../consequence/words/index.ts'

/** Whether a text says something, and isn't only a title or a few words beside a button. */
export function isSentence(text: string): boolean {
  const words = text.match(/[\p{L}\p{N}]+/gu) ?? []
  const signs = text.match(/[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/gu) ?? []
  return words.length >= 5 || signs.length >= 10
}

/**
 * Greek ends its questions with a semicolon. In "(?i)" and an address, the sign asks nothing. Some leave it out: "Are you sure you
 * want to delete bill 7".
 */
export function isQuestion(line: string): boolean {
  return /\?(?![\p{L}\p{N}=:])|？|؟|՞|\p{sc=Greek}\s*;/u.test(line) || asksWhetherSure(line)
}

const SURE_WORDS = 4

function asksWhetherSure(line: string): boolean {
  const words = normalizeLabel(line.slice(0, 60)).split(/[^\p{L}']+/u)
  return words.length > SURE_WORDS && words.slice(0, SURE_WORDS).every(word => ASSURING.has(word))
}

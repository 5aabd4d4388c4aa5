import { deedsOf } from './commands.ts'
import { wordsOf } from './linkAddress.ts'
import { VOCABULARY } from './words/index.ts'

/** "Change password", which can't do so before the new one is told. "Reset password" makes one up. */
export function needsValue(name: string): boolean {
  const isChange = (word: string) => deedsOf(word).some(deed => deed.needsValue)
  const isMore = VOCABULARY.some(([cls, announces]) => cls !== 'security' && announces(name))
  return wordsOf(name).some(isChange) && !isMore
}

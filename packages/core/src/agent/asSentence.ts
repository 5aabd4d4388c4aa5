/** Words of others that a sentence of our own follows. */
export function asSentence(words: string): string {
  return /[!?…]$/.test(words) ? words : words.replace(/[.\s]*$/, '.')
}

/** The letters and digits of a text, in small letters without accents, word by word with a blank around each. */
export function plainWords(text: string): string {
  return ` ${text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `
}

/** How much a text says, in Latin letters: a sign of Chinese or Japanese stands for a syllable or a word. */
export function weightOf(text: string): number {
  return text.length + 2 * (text.match(/[\u2e80-\u9fff\uac00-\ud7af]/g)?.length ?? 0)
}

export function lettersOf(text: string): string {
  return plainWords(text).replaceAll(' ', '')
}

/** The letters and digits of a text, in small letters without accents, word by word with a blank around each. */
export function plainWords(text: string): string {
  // Most letters have no accents to be taken away, which takes its time.
  const words = /[^\0-\x7f]/.test(text)
    ? text
        .normalize('NFKD')
        .replace(/\p{M}+/gu, '')
        .toLowerCase()
        .replace(/[^\p{L}\p{N}]+/gu, ' ')
    : text.toLowerCase().replace(/[^a-z\d]+/g, ' ')
  return ` ${words.trim()} `
}

/** How much a text says, in Latin letters: a sign of Chinese or Japanese stands for a syllable or a word. */
export function weightOf(text: string): number {
  return text.length + 2 * (text.match(/[\u2e80-\u9fff\uac00-\ud7af]/g)?.length ?? 0)
}

export function lettersOf(text: string): string {
  return plainWords(text).replaceAll(' ', '')
}

const BETWEEN = /\n[^\S\n]*\n/

/** Several turns of an agent as one text. No paragraph stands in it twice: who is reminded says much of it again. */
export function joinedWords(said: readonly string[]): string {
  const known = new Set<string>()
  return said
    .map(text => {
      const isNew = text.split(BETWEEN).filter(paragraph => !known.has(paragraph.trim()))
      for (const paragraph of isNew) known.add(paragraph.trim())
      return isNew.join('\n\n').trim()
    })
    .filter(Boolean)
    .join('\n\n')
}

/** How many of the latest turns a text consists of, which may have been cut; 0 where it says something else. */
export function turnsIn(text: string, said: readonly string[]): number {
  for (let turns = 1; turns <= said.length; turns++) {
    const joined = joinedWords(said.slice(-turns))
    if (joined.length >= text.length) return joined.startsWith(text) ? turns : 0
  }
  return 0
}

import type { ReactNode } from 'react'

/** An option of a command, which browsers would break after its first dash. */
const OPTION = /(?<=\s)(--?\w\S*)/

/** A text with each option in an element of its own, which the card's styles keep in one piece. */
export function keepOptions(text: string): readonly ReactNode[] {
  // Of what `split` gives for one group, every second part is a match.
  return text.split(OPTION).map((part, index) => (index % 2 === 0 ? part : <span key={index}>{part}</span>))
}

import { speakingPart } from '../session/partsAround.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, pageAround } from '../session/surroundings.ts'
import { normalizeLabel } from './phrases.ts'

/** A single word may well be the deed. */
const MIN_WORDS = 2

/**
 * A question without the names of things that stand on the page behind it, too. Whoever is asked "Delete Payment of Tom?"
 * pays nothing.
 */
export function withoutThings(question: string, element: SnapshotElement): string {
  const asking = speakingPart(element)?.element
  if (!question || !asking) return question
  const inside = new Set([asking, ...elementsIn(asking)])
  const isThing = (each: SnapshotElement) => !inside.has(each) && !isAction(each) && each.role !== 'heading'
  const asked = wordsOf(question)
  const names = elementsIn(pageAround(element)).filter(isThing).flatMap(namesIn)
  const found = names.filter(name => asked !== name && ` ${asked} `.includes(` ${name} `))
  const longestFirst = found.toSorted((a, b) => b.length - a.length)
  return longestFirst.reduce((rest, name) => ` ${rest} `.replace(` ${name} `, ' ').trim(), asked)
}

function namesIn({ name, text, content }: SnapshotElement): readonly string[] {
  const texts = [name, text, ...content.filter(part => typeof part === 'string')]
  return [...new Set(texts.map(wordsOf))].filter(each => each.split(' ').length >= MIN_WORDS)
}

function wordsOf(text: string): string {
  return normalizeLabel(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

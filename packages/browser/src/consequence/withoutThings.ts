import { speakingPart } from '../session/partsAround.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, pageAround } from '../session/surroundings.ts'
import { plainWords } from './phrases.ts'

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
  const asked = plainWords(question)
  const names = elementsIn(pageAround(element)).filter(isThing).flatMap(namesIn)
  const found = names.filter(name => asked !== name && ` ${asked} `.includes(` ${name} `))
  const longestFirst = found.toSorted((a, b) => b.length - a.length)
  return longestFirst.reduce((rest, name) => ` ${rest} `.replace(` ${name} `, ' ').trim(), asked)
}

function namesIn({ name, text, content }: SnapshotElement): readonly string[] {
  const texts = [name, text, ...content.filter(part => typeof part === 'string')]
  return [...new Set(texts.map(plainWords))].filter(each => each.split(' ').length >= MIN_WORDS)
}

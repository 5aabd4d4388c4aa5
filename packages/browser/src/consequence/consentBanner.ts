import { isSentence } from '../session/isQuestion.ts'
import { partsAround } from '../session/partsAround.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, enclosingAction } from '../session/surroundings.ts'
import { isTicked } from './fields.ts'
import { holdsWords, type Matcher, madeOf, normalizeLabel, phrasesOf, stemsOf } from './phrases.ts'
import { wordsOf } from './words/index.ts'
import type { ConsentWords } from './words/LanguageWords.ts'

export interface ConsentBanner {
  readonly text: string
  /** With one button only, pressing it can record a consent. */
  readonly hasChoice: boolean
}

/** The banner about cookies that a button stands in. Forms to write in may say something of cookies, too. */
export function consentBannerAround(button: SnapshotElement): ConsentBanner | undefined {
  for (const { element, text, actions, fields } of partsAround(button)) {
    if (!fields.every(isTicked)) return undefined
    if (!isSentence(text)) continue
    if (!isAboutCookies(text) || !isFor(button, element)) return undefined
    return { text: normalizeLabel(text), hasChoice: actions.length > 1 }
  }
  return undefined
}

function isAboutCookies(text: string): boolean {
  const said = normalizeLabel(text)
  return phrasesOf(listOf('cookies')).some(word => said.includes(word))
}

/** On a short page the banner's text may be the nearest to a button that has nothing to do with it. */
function isFor(button: SnapshotElement, part: SnapshotElement): boolean {
  const texts = [part, ...elementsIn(part)].filter(each => !isAction(each) && !enclosingAction(each))
  const saying = texts.findLast(({ name, content }) => {
    return [name, ...content].some(text => typeof text === 'string' && isAboutCookies(text))
  })
  if (!saying) return true
  const withButtons = elementsAround(saying).find(around => elementsIn(around).some(isOwnButton))
  return withButtons === undefined || elementsAround(button).includes(withButtons)
}

/** One that stands beside a text, and not in its lines: "Learn more". */
function isOwnButton(element: SnapshotElement): boolean {
  const beside = element.parent?.content ?? []
  return isAction(element) && !beside.some(text => typeof text === 'string' && /\p{L}/u.test(text))
}

/**
 * Whether a button of a banner refuses, allows only what is necessary, opens the choices, or just closes the banner.
 * Here no other rule counts: "Select all" or "Continue shopping" can accept everything.
 */
export function isPrivateChoice(name: string, { text }: Pick<ConsentBanner, 'text'>): boolean {
  const label = normalizeLabel(name)
  words ??= readWords()
  if (words.refusing(label)) return words.refusal(label)
  if (words.necessary(label)) return words.necessity(label)
  // "By closing this banner you accept": then "Close" is no way out.
  const isMeant = words.closing(label) && stemsOf(label).some(stem => ` ${text}`.includes(stem))
  return words.opening(label) && !isMeant
}

type Words = ReturnType<typeof readWords>
let words: Words | undefined

function readWords() {
  return {
    refusing: has('refusing'),
    refusal: isMadeOf('refusing', 'besideRefusing', 'necessary', 'beside'),
    necessary: has('necessary'),
    necessity: isMadeOf('necessary', 'beside'),
    closing: has('closing'),
    opening: isMadeOf('closing', 'opening'),
  }
}

function listOf(...kinds: readonly (keyof ConsentWords)[]): string {
  return wordsOf(({ consent }) => kinds.map(kind => consent[kind]).join(', '))
}

function has(kind: keyof ConsentWords): Matcher {
  return holdsWords(listOf(kind))
}

function isMadeOf(...kinds: readonly (keyof ConsentWords)[]): Matcher {
  return madeOf(listOf(...kinds))
}

import { headingsIn, isEditable, labelOf } from '../consequence/fields.ts'
import { countEach } from '../session/countEach.ts'
import { isSentence } from '../session/isQuestion.ts'
import { isField, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { contentOf, isChecked, unitOf } from './fieldContent.ts'
import { labelOfBox, labelOfField } from './fieldLabel.ts'
import { MAX_LABEL, withoutMark } from './fieldName.ts'
import type { OwnPart } from './ownPart.ts'
import { linesIn } from './ownWords.ts'
import { hasSum } from './sums.ts'

/** A part of the page with what it says beside what is entered, ticked or explained there. */
export function toldPart(
  kind: OwnPart['kind'],
  element: SnapshotElement,
  isOut: (each: SnapshotElement) => boolean,
): OwnPart {
  const elements = elementsIn(element)
  const isToldByField = toldByFields(elements)
  const written = kind === 'section' ? [] : elements.filter(isEditable)
  const isExplained = written.length > 1
  const help = new Set(isExplained ? helpFor(written, element, elements) : [])
  // They are told with what else is chosen there, and what is off says nothing.
  const isSwitch = ({ role }: SnapshotElement) => role === 'switch'
  const chosen = kind === 'section' ? [] : elements
  const ticked = chosen.filter(isChecked).map(labelOfBox)
  // "voice: tenor"
  const names = new Set([...chosen.filter(isSwitch).map(labelOf), ...ticked, ...ticked.flatMap(partsOf)])
  const leftOut = {
    isOut: (each: SnapshotElement) => isOut(each) || (kind !== 'section' && isHeadOfTable(each)),
    isTold: (text: string) => isToldByField(text) || names.has(text) || help.has(text),
  }
  const lines = withoutEmptyHeads(linesIn(element, leftOut), elements)
  return { kind, lines: isExplained ? withoutManySentences(lines) : lines, elements }
}

/** What the columns are called says nothing of a thing. Many a total stands in such cells, too. */
function isHeadOfTable(row: SnapshotElement): boolean {
  const isHead = (part: string | SnapshotElement) => typeof part !== 'string' && part.role === 'columnheader'
  return row.role === 'row' && row.content.every(isHead) && !/\d/.test(shownText(row))
}

function partsOf(label: string): readonly string[] {
  return label.split(': ')
}

/**
 * What stands beside a single field of several explains how to fill it in, unless it names somebody or a sum: that may be what
 * the page makes of it.
 */
function helpFor(
  fields: readonly SnapshotElement[],
  part: SnapshotElement,
  elements: readonly SnapshotElement[],
): readonly string[] {
  const names = writesNounsLarge(elements) ? FULL_NAME : NAMED
  const counts = countEach(fields.map(elementsAround))
  return fields.flatMap(field => {
    const boxes = elementsAround(field)
    const box = boxes.slice(0, boxes.indexOf(part)).findLast(each => counts.get(each) === 1)
    const texts = box ? [box, ...elementsIn(box)].flatMap(({ content }) => content) : []
    const said = texts.filter(text => typeof text === 'string').map(text => text.trim())
    const isEmpty = contentOf(field) === ''
    return said.filter(
      text => (isEmpty && /[:：]$/.test(text)) || (isSentence(text) && !hasSum(text) && !names.test(text)),
    )
  })
}

/** A sentence between the fields may tell what comes of them. Of many, each explains some. */
function withoutManySentences(lines: readonly string[]): readonly string[] {
  const isHelp = (line: string) => isSentence(line) && /[.!。]$/.test(line) && !hasSum(line)
  return lines.filter(isHelp).length > MAX_SENTENCES ? lines.filter(line => !isHelp(line)) : lines
}

const MAX_SENTENCES = 2

/** A word that begins with a capital letter within a sentence. */
const NAMED = /\p{Ll}[,;]? \p{Lu}/u
/** Two of them. */
const FULL_NAME = /\p{Ll}[,;]? \p{Lu}\p{Ll}+ \p{Lu}/u

/** Whether a page writes so many words with a capital letter that most can't be names, as German does with each noun. */
function writesNounsLarge(elements: readonly SnapshotElement[]): boolean {
  const texts = elements.flatMap(({ content }) => content).filter(part => typeof part === 'string')
  const words = texts.filter(isSentence).flatMap(text => text.match(/(?<=\p{Ll}[,;]? )\p{L}+/gu) ?? [])
  const large = words.filter(word => /^\p{Lu}/u.test(word)).length
  return large >= MIN_NOUNS && large > words.length / 7
}

/** Fewer may all be names. */
const MIN_NOUNS = 4

/** Under many a heading stands nothing that is told. */
function withoutEmptyHeads(
  lines: readonly string[],
  elements: readonly SnapshotElement[],
): readonly string[] {
  const heads = headingsIn(elements)
  const isHead = (line: string | undefined) => line === undefined || heads.has(line)
  return lines.filter((line, index) => index === 0 || !isHead(line) || !isHead(lines[index + 1]))
}

/** What a field is called, and what stands there, is told by itself. */
export function toldByFields(elements: readonly SnapshotElement[]): (text: string) => boolean {
  const fields = elements.filter(each => isField(each) && !each.flags.includes('disabled'))
  const told = new Set(
    fields.flatMap(field => {
      const content = contentOf(field)
      // What stands before an empty one may be what was entered there, such as the recipients of a mail.
      const label = content ? labelOfField(field) : field.name
      const counted = content + unitOf(field).trim()
      return [label, content, counted, ...content.split(/[,;]/).map(part => part.trim())]
    }),
  )
  return text =>
    [text, withoutMark(text), clipText(withoutMark(text), MAX_LABEL)].some(each => told.has(each))
}

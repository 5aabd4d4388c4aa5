import { isCredentialField } from '../consequence/fields.ts'
import type { PageReading } from '../session/PageReading.ts'
import { BETWEEN } from '../session/rowText.ts'
import {
  isAction,
  isField,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { contentOf } from './fieldContent.ts'
import { labelOfBoxBefore, labelOfField } from './fieldLabel.ts'
import { MAX_LABEL, plainestOf, withoutMark } from './fieldName.ts'
import { foldAround } from './foldAround.ts'
import { columnOf, holdsField } from './tablePlace.ts'

/**
 * What tells fields from each other that are called alike, such as the lamp of each "Brightness", or the hour of each slider. Those
 * in a part that folds are of that, also where no other is open.
 */
export function namesOfAlike(fields: readonly SnapshotElement[]): ReadonlyMap<SnapshotElement, string> {
  const byLabel = new Map<string, SnapshotElement[]>()
  for (const field of fields) {
    const label = labelOfField(field)
    const alike = byLabel.get(label)
    if (alike) alike.push(field)
    else if (label) byLabel.set(label, [field])
  }
  // A password is for somebody or something, also where no other is open.
  const isOneOfMany = (alike: readonly SnapshotElement[]) => alike.length > 1 || alike.some(isCredentialField)
  const names = [...byLabel.values()].filter(isOneOfMany).flatMap(namesIn)
  const folds = fields.map(field => [field, foldAround(field)] as const).filter(([, name]) => name !== '')
  return new Map([...names, ...folds])
}

/** What tells a field from all others on its page that are called like it. */
export function nameAmongAlike(field: SnapshotElement, { elements }: Pick<PageReading, 'elements'>): string {
  const label = labelOfField(field)
  const isAlike = (each: SnapshotElement) => isField(each) && labelOfField(each) === label
  return namesOfAlike([...elements.values()].filter(isAlike)).get(field) ?? ''
}

function namesIn(alike: readonly SnapshotElement[]): readonly (readonly [SnapshotElement, string])[] {
  const told = alike.map(field => {
    const part = partOfOnly(field, each => each !== field && alike.includes(each))
    const texts = part ? textsAround(field, part) : []
    // A password for one of several devices is for that whose box stands right before it, and not for their list.
    const outer = [field, ...elementsAround(field)].find(({ parent }) => parent && countFields(parent) > 1)
    const box = outer ? labelOfBoxBefore(outer) : ''
    return { field, texts: box && box !== labelOfField(field) ? [box] : texts, record: recordIn(part, field) }
  })
  // Beside a form that nobody has filled in, there is only one record.
  const records = told.map(({ record }) => record).filter(record => record.length > 0)
  const isOneOfSeveral = records.length > 1
  const enough = enoughToTell(records)
  const all = told.flatMap(({ texts }) => texts)
  const once = new Set(all.filter(text => all.indexOf(text) === all.lastIndexOf(text)))
  const recordAt = (index: number) => told[index]?.record.slice(0, enough).join(BETWEEN) ?? ''
  return told.flatMap(({ field, texts }, index) => {
    const own = texts.filter(text => once.has(text))
    const record = recordAt(index)
    // Two new ones may begin with the same, and differ in what was chosen.
    const before = told.slice(0, index).filter((_, other) => recordAt(other) === record).length
    const isNameOfRecord = before === 0 && record === contentOf(field)
    const numbered = record && before > 0 ? `${record} (${before + 1})` : isNameOfRecord ? '' : record
    const name = plainestOf(own) ?? ((isOneOfSeveral && numbered) || groupOfColumn(field))
    return name ? [[field, clipText(name, MAX_LABEL)] as const] : []
  })
}

/** What stands above several columns, of which one is called like another of the table: "Refers to", above "Table" and "Column". */
function groupOfColumn(field: SnapshotElement): string {
  const [group = '', ...columns] = columnOf(field).split(': ')
  return columns.length > 0 ? group : ''
}

/**
 * Whose or which form a part is, where several are filled in at once, by what is written first in it: "5 · Jonas · Weisz". Of only two
 * fields, the first names the other.
 */
function recordIn(part: SnapshotElement | undefined, field: SnapshotElement): readonly string[] {
  const isWritten = (each: SnapshotElement) => each.role === 'textbox' && !isCredentialField(each)
  const fields = part ? elementsIn(part).filter(each => isWritten(each) && contentOf(each) !== '') : []
  const telling = fields.length < MAX_TOLD ? fields.slice(0, fields.indexOf(field)).slice(0, 1) : fields
  return telling.map(contentOf).slice(0, MAX_TOLD)
}

/** How many of their first texts tell records apart, with a name among them: "5 · Jonas", but "5 · Jonas · Weisz" beside another Jonas. */
function enoughToTell(records: readonly (readonly string[])[]): number {
  const told = (count: number) => records.map(record => record.slice(0, count).join(BETWEEN))
  const isEnough = (count: number) =>
    told(count).every(name => /\p{L}/u.test(name)) && new Set(told(count)).size === records.length
  return [1, 2].find(isEnough) ?? MAX_TOLD
}

const MAX_TOLD = 3

/** The largest part of the page around a field that holds no other like it. */
export function partOfOnly(
  field: SnapshotElement,
  isAlike: (each: SnapshotElement) => boolean,
): SnapshotElement | undefined {
  const around = elementsAround(field)
  return around[around.findIndex(each => elementsIn(each).some(isAlike)) - 1]
}

/** What the part of a page is called in which a field stands, and none of the others that are called alike. */
export function groupOf(field: SnapshotElement, isAlike: (each: SnapshotElement) => boolean): string {
  const group = partOfOnly(field, each => each !== field && isAlike(each))
  return (group && textBeforeFields(group)) ?? ''
}

/** The first words of a part, or none where it begins with a field: behind that stands what the field is called. */
function textBeforeFields({ role, name, content }: SnapshotElement): string | undefined {
  if (isField({ role })) return ''
  if (role === 'heading' && content.length === 0) return name
  for (const each of content) {
    const said = typeof each === 'string' ? each : textBeforeFields(each)
    if (said === '' || (said && /[\p{L}\p{N}]/u.test(said))) return said
  }
  return undefined
}

function countFields(part: SnapshotElement): number {
  return elementsIn(part).filter(isField).length
}

/** A time may have its hours and minutes in elements of their own. */
const IS_NUMBERS = /^\d[\d\s:.,]*$/

/** What a part says beside its fields and buttons. */
function textsAround(field: SnapshotElement, part: SnapshotElement): readonly string[] {
  const around = new Set(elementsAround(field))
  // A text that can be pressed, too, is no button by that.
  const isButton = (each: SnapshotElement) => isAction(each) && each.role !== 'generic'
  const isOther = (each: SnapshotElement) => !around.has(each) && (isField(each) || isButton(each))
  const found: string[] = []
  const visit = ({ name, content }: SnapshotElement) => {
    const said = content.every(each => typeof each === 'string') ? [content.join(' ') || name] : content
    for (const each of said) {
      if (typeof each === 'string') found.push(withoutMark(withoutIcons(each)))
      else if (each === field || isOther(each)) continue
      else if (!around.has(each) && !holdsField(each) && IS_NUMBERS.test(shownText(each)))
        found.push(shownText(each))
      else visit(each)
    }
  }
  visit(part)
  const value = contentOf(field)
  const isOwn = (text: string) => value !== '' && text.startsWith(value)
  return [...new Set(found)].filter(text => /[\p{L}\p{N}]/u.test(text) && !isOwn(text))
}

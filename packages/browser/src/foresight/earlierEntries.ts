import type { ApprovalDetail } from '@velmora/core/types'
import type { KnownEntry } from '../session/Entries.ts'
import type { PageReading } from '../session/PageReading.ts'
import { elementsIn } from '../session/surroundings.ts'

/** Such lines aren't about what the step itself sends. */
export const EARLIER = 'Entered before'

/**
 * What was entered or chosen on the way to a button, and isn't told yet. Many a cell of a table is a field only while one
 * writes in it, and the steps of a form show one after the other.
 */
export function earlierEntries(
  entries: readonly KnownEntry[],
  { root, hidden, elements }: Pick<PageReading, 'root' | 'hidden' | 'elements'>,
  told: readonly ApprovalDetail[],
  isRow = false,
): string {
  if (entries.length === 0) return ''
  const shown = [...elementsIn(root)].flatMap(({ name, text, content }) => [name, text, ...content])
  const texts = [...shown.filter(part => typeof part === 'string'), ...hidden]
  const known = told.flatMap(({ value }) => [value, ...value.split(/\n| · |, /)])
  const isOnWay = ({ value, ref, isChoice, isPassed }: KnownEntry) => {
    // What a field holds now is what counts, and a row's button has nothing to do with a form that was there before.
    if (isPassed && !elements.has(ref)) return true
    if (isChoice || (isRow && elements.has(ref))) return false
    return isAmong(texts, value) || !(elements.has(ref) || isRow)
  }
  const left = entries.filter(entry => isOnWay(entry) && !isAmong(known, entry.value))
  return left.map(({ label, value }) => (label ? `${label}: ${value}` : value)).join('\n')
}

/** Shorter ones stand within many a text. */
const MIN_PART = 12

export function isAmong(texts: readonly string[], entry: string): boolean {
  const wanted = withOneBlank(entry)
  const amount = amountIn(wanted)
  return (
    texts.some(text => withOneBlank(text) === wanted || (amount !== null && amountIn(text) === amount)) ||
    (wanted.length >= MIN_PART && withOneBlank(texts.join(' ')).includes(wanted))
  )
}

function withOneBlank(text: string): string {
  return text.replace(/[\s,;]+/g, ' ').trim()
}

/** "54.2", "54,20 €" and "$54.20" are the same. */
function amountIn(text: string): number | null {
  const [, number = ''] = /^[^\d\p{L}]{0,3}(\d[\d.,'’\s]*)[^\d\p{L}]{0,3}$/u.exec(text) ?? []
  const [, whole = '', part = ''] = /^(.*?)(?:[.,](\d{1,2}))?$/.exec(number.trim()) ?? []
  return number ? Number(`${whole.replace(/\D/g, '')}.${part || 0}`) : null
}

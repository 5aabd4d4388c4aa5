import { isCredentialField, isTicked, labelOf } from '../consequence/fields.ts'
import { FIELD_ROLES, type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import { elementsIn } from '../session/surroundings.ts'
import { clipText, masked } from '../tools/browserTool.ts'
import type { PageFacts } from './pageFacts.ts'

const MAX_LABEL = 80

/** What stands in a field, or is chosen there. */
export function contentOf(field: SnapshotElement, texts: PageFacts['texts']): string {
  if (isTicked(field) || !FIELD_ROLES.has(field.role)) return ''
  const options = [...elementsIn(field)].filter(({ role }) => role === 'option')
  const chosen = options.filter(({ flags }) => flags.includes('selected')).map(labelOf)
  const text = options.length > 0 ? chosen.join(', ') : (texts.get(field.ref) ?? drawnText(field))
  const value = withoutIcons(text).replace(/\s*[,;]$/, '')
  if (value === nameOf(field)) return ''
  return value && isCredentialField(field) ? masked(value) : value
}

function drawnText(field: SnapshotElement): string {
  const content = field.content.filter(part => typeof part === 'string' || !isHidden(part))
  return shownText({ ...field, content }, Number.POSITIVE_INFINITY)
}

export function isChecked(field: SnapshotElement): boolean {
  return isTicked(field) && field.flags.includes('checked')
}

/** Some fields have their name only as a text before them. */
export function labelOfField(field: SnapshotElement): string {
  let label = nameOf(field)
  for (let each = field; !label && each.parent; each = each.parent) {
    const { content } = each.parent
    const before = content.slice(0, content.indexOf(each))
    const last = before.findLastIndex(part => typeof part !== 'string' && holdsField(part))
    const texts = before.slice(last + 1).map(part => (typeof part === 'string' ? part : labelOf(part)))
    label = texts.flatMap(text => text.split(/[:\n]/)).findLast(text => /\p{L}/u.test(text)) ?? ''
  }
  return clipText(withoutIcons(label), MAX_LABEL)
}

function holdsField(element: SnapshotElement): boolean {
  return [element, ...elementsIn(element)].some(({ role }) => FIELD_ROLES.has(role))
}

/** Many a list to choose from keeps its value also in a field that nobody sees. */
export function isHidden({ flags }: SnapshotElement): boolean {
  return flags.includes('aria-hidden')
}

function nameOf({ name }: SnapshotElement): string {
  return withoutIcons(name).replace(/\s*[*:]+$/, '')
}

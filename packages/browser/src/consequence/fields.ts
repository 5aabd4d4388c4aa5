import { partsAround } from '../session/partsAround.ts'
import { isField, type SnapshotElement, shownText, withoutIcons } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { deedsOf } from './commands.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { isSaving } from './isSaving.ts'
import { normalizeLabel, withoutSigns } from './phrases.ts'
import { CODE, SEARCH, SECRET, VIEW } from './words/index.ts'

/** Whether text can be typed into an element, or a value set there. */
export function isEditable({ role }: SnapshotElement): boolean {
  return isField({ role }) && !isTicked({ role })
}

const TEXT_ROLES: ReadonlySet<string> = new Set(['textbox', 'searchbox', 'combobox', 'spinbutton'])

/** Whether keys that are pressed in an element write there. In a list to choose from they choose. */
export function takesText(element: SnapshotElement): boolean {
  const { role, flags } = element
  if (!TEXT_ROLES.has(role) || flags.includes('disabled')) return false
  return !hasOptions(element)
}

/** Whether an element is a list to choose from. */
function hasOptions(element: SnapshotElement): boolean {
  return element.role === 'combobox' && elementsIn(element).some(({ role }) => role === 'option')
}

/** Whether an element is a field that is only ticked. */
export function isTicked({ role }: Pick<SnapshotElement, 'role'>): boolean {
  return role === 'checkbox' || role === 'radio'
}

/** Whether a field is for a password, a code or the like. What the page itself says of the field counts first. */
export function isCredentialField(element: SnapshotElement): boolean {
  const { flags } = element
  if (flags.includes('secret')) return true
  // "Password: No password" is chosen from what the page itself shows.
  if (hasOptions(element)) return false
  const label = normalizeLabel(labelOf(element) || textBefore(element))
  return SECRET(label) || (flags.includes('digits') && CODE(withoutSigns(label)))
}

/** How a question shows what stands in such a field. */
export function masked(value: string): string {
  return `•••••• (${[...value].length} characters, hidden)`
}

/** As far as such a text stands from its field, and as long as it is. */
const MAX_LEVELS = 3
const MAX_TEXT = 30

/** What stands right before a field that has no name of its own: "API key". */
function textBefore(field: SnapshotElement): string {
  if (!isEditable(field)) return ''
  for (const each of [field, ...elementsAround(field)].slice(0, MAX_LEVELS)) {
    const beside = each.parent?.content ?? []
    const before = beside[beside.indexOf(each) - 1]
    if (before === undefined) continue
    const said = typeof before === 'string' ? before : shownText(before)
    return said.length <= MAX_TEXT ? said : ''
  }
  return ''
}

/** Whether pressing Enter in a field only searches. */
export function isSearchField(element: SnapshotElement): boolean {
  const { role, name } = element
  if (role === 'searchbox') return true
  if (role !== 'textbox' && role !== 'combobox') return false
  // Not by its text, which is what was typed into it.
  if ((SEARCH(name) && !keepsSearch(name)) || elementsAround(element).some(each => each.role === 'search'))
    return true
  // A list may call it "Filter schedules…", and the cross beside it "Clear search".
  return (name === '' || VIEW(name)) && isBesideSearch(element)
}

/** "Bookmark this query" and "Save search as" ask what that is to be called. */
function keepsSearch(name: string): boolean {
  const [first = ''] = normalizeLabel(name).split(' ')
  return deedsOf(first).some(({ asLink }) => asLink === 'does little' || asLink === 'does if told')
}

/** Whether a field only chooses what a list shows: "Filter", with nothing beside it that would save that. */
export function isFilterField(field: SnapshotElement): boolean {
  const name = plainNameOf(field)
  // "Filter name" is what a rule for mails is called.
  if (field.role !== 'textbox' || name.includes(' ') || !VIEW(name)) return false
  const [part] = [...partsAround(field)].filter(({ actions }) => actions.length > 0)
  const saves = (label: string) => isSaving(label) && !isHarmlessName(label)
  return !part?.actions.map(labelOf).some(saves) && !elementsAround(field).some(isDialog)
}

/** Many a field without a name has only a button that says what it is for. */
function isBesideSearch(field: SnapshotElement): boolean {
  for (const { actions } of partsAround(field)) {
    const [only, ...more] = actions
    if (only) return more.length === 0 && SEARCH(labelOf(only))
  }
  return false
}

/** What an element is called. The text in a field isn't its label, but what was entered there. */
export function labelOf(element: SnapshotElement): string {
  if (isEditable(element)) return saysEmpty(element) ? '' : withoutIcons(element.name)
  return withoutIcons(element.name) || withoutIcons(element.text)
}

/** Whether a field without a name only says that nothing stands there: "nothing", "(none)". */
export function saysEmpty({ name }: SnapshotElement): boolean {
  return /^\(?(?:nothing|none)\)?$/i.test(name)
}

/** What the headings among some elements say. */
export function headingsIn(elements: readonly SnapshotElement[]): ReadonlySet<string> {
  return new Set(elements.filter(({ role }) => role === 'heading').map(labelOf))
}

/** What an element is called, as the tables of phrases know it. */
export function plainNameOf(element: SnapshotElement): string {
  return withoutSigns(normalizeLabel(labelOf(element)))
}

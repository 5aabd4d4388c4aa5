import type { HtmlNode } from './html/HtmlNode.ts'
import { BOILERPLATE } from './html/tags.ts'
import { HEADINGS, titleOf } from './titleOf.ts'

const BOILER_ROLES: ReadonlySet<string> = new Set([
  'navigation',
  'banner',
  'contentinfo',
  'complementary',
  'dialog',
  'search',
])

const BOILER_NAME =
  /(?:^|[\s_-])(?:nav|navbar|menu|footer|sidebar|cookie|consent|banner|subscribe|newsletter|share|social|related|breadcrumb|advert|ads?|promo|popup|modal|skip)(?:$|[\s_-])/i

/** Of what stands aside, these belong to the text. */
const NOTE = /(?:^|[\s-])(?:note|footnotes?|endnotes?|abstract|topic)(?:$|[\s-])/i

/**
 * Whether an element is furniture of the page: navigation, advertisements, hidden parts and the like. `isInMain` says
 * that it stands in what the page itself names its main part.
 */
export function isBoilerplate(node: HtmlNode, isInMain = false): boolean {
  const { tag, attrs } = node
  if (tag === 'aside' && NOTE.test(`${attrs.get('role') ?? ''} ${attrs.get('class') ?? ''}`)) return false
  // Shops write the price of what they sell into the form that orders it.
  const isOrder = tag === 'form' && isInMain
  if ((BOILERPLATE.has(tag) && !isOrder) || (tag === 'header' && node.parent?.tag !== 'article')) return true
  if (attrs.size === 0) return false
  return (
    BOILER_ROLES.has(attrs.get('role') ?? '') ||
    attrs.get('aria-hidden') === 'true' ||
    attrs.has('hidden') ||
    isNamedSo(node, isInMain)
  )
}

/** Manuals name their sections after the headings, and a chapter about cookies or menus is neither. */
function isNamedSo(node: HtmlNode, isInMain: boolean): boolean {
  if (node.tag === 'dt' || HEADINGS.has(node.tag)) return false
  const classes = (node.attrs.get('class') ?? '').split(/\s+/)
  if (classes.some(name => BOILER_NAME.test(name) && wordsOf(name).length <= MAX_CLASS_WORDS)) return true
  const id = node.attrs.get('id') ?? ''
  if (!BOILER_NAME.test(id)) return false
  const title = wordsOf(titleOf(node))
  const words = wordsOf(id)
  const isSection =
    isInMain || words.length > MAX_ID_WORDS || words.filter(word => title.includes(word)).length > 1
  return title.length === 0 || !isSection
}

/** Longer names are whole titles. */
const MAX_CLASS_WORDS = 6
const MAX_ID_WORDS = 3

function wordsOf(text: string): readonly string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
}

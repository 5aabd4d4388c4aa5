import type { HtmlNode } from './html/HtmlNode.ts'
import { BOILERPLATE } from './html/tags.ts'

const BOILER_ROLES: ReadonlySet<string> = new Set([
  'navigation',
  'banner',
  'contentinfo',
  'complementary',
  'dialog',
])

const BOILER_ATTR =
  /(?:^|[\s_-])(?:nav|navbar|menu|footer|sidebar|cookie|consent|banner|subscribe|newsletter|share|social|related|breadcrumb|advert|ads?|promo|popup|modal|skip)(?:$|[\s_-])/i

/** Whether an element is furniture of the page: navigation, advertisements, hidden parts and the like. */
export function isBoilerplate(node: HtmlNode): boolean {
  const { tag, attrs } = node
  if (BOILERPLATE.has(tag) || (tag === 'header' && node.parent?.tag !== 'article')) return true
  if (attrs.size === 0) return false
  return (
    BOILER_ROLES.has(attrs.get('role') ?? '') ||
    attrs.get('aria-hidden') === 'true' ||
    attrs.has('hidden') ||
    BOILER_ATTR.test(`${attrs.get('class') ?? ''} ${attrs.get('id') ?? ''}`)
  )
}

import { type HtmlNode, hasClass, lineOf } from './html/HtmlNode.ts'
import { parseHtml } from './html/parseHtml.ts'

// Written after the class names that the result pages are known to use. Only pages made for the tests were read with
// it so far, never live ones.

export type WebSearchResult = {
  readonly title: string
  readonly url: string
  readonly snippet: string
}

const DUCKDUCKGO = 'https://duckduckgo.com'

/** Its links lead over a redirect, which carries the address of the result. */
export function parseDuckDuckGo(html: string): WebSearchResult[] {
  const isResult = (node: HtmlNode) =>
    ['result', 'results_links', 'web-result'].some(name => hasClass(node, name))
  return resultsIn(html, isResult, result => {
    const link = result.find(node => node.tag === 'a' && hasClass(node, 'result__a'))
    const href = link?.attrs.get('href')
    if (!href || !URL.canParse(href, DUCKDUCKGO)) return undefined
    const target = new URL(href, DUCKDUCKGO)
    const url = target.searchParams.get('uddg') ?? target.href
    if (!URL.canParse(url) || isAdvertisement(url)) return undefined
    return { link, url, snippet: result.find(node => hasClass(node, 'result__snippet')) }
  })
}

export function parseBing(html: string): WebSearchResult[] {
  const isResult = (node: HtmlNode) => node.tag === 'li' && hasClass(node, 'b_algo')
  return resultsIn(html, isResult, result => {
    const link = result.find(node => node.tag === 'h2')?.find(node => node.tag === 'a')
    const href = link?.attrs.get('href')
    if (!href?.startsWith('http')) return undefined
    return { link, url: behindBing(href), snippet: result.find(node => node.tag === 'p') }
  })
}

/** Its links lead over a redirect, too, with the address as "a1" and base64url. */
function behindBing(href: string): string {
  if (!URL.canParse(href)) return href
  const { hostname, pathname, searchParams } = new URL(href)
  const coded = searchParams.get('u') ?? ''
  if (!hostname.endsWith('bing.com') || pathname !== '/ck/a' || !coded.startsWith('a1')) return href
  const url = Buffer.from(coded.slice(2), 'base64url').toString()
  return /^https?:/.test(url) && URL.canParse(url) ? url : href
}

/** Whether a page without results is there to keep programs out: it wants to know whether a human asks. */
export function isHumanCheck(html: string): boolean {
  const isCheck = ({ attrs }: HtmlNode) =>
    HUMAN_CHECK.test(`${attrs.get('class') ?? ''} ${attrs.get('id') ?? ''} ${attrs.get('action') ?? ''}`)
  return parseHtml(html).find(isCheck) !== undefined
}

const HUMAN_CHECK = /anomaly-modal|captcha|turnstile|\/turing\//i

interface Found {
  readonly url: string
  readonly link: HtmlNode | undefined
  readonly snippet: HtmlNode | undefined
}

function resultsIn(
  html: string,
  isResult: (node: HtmlNode) => boolean,
  read: (result: HtmlNode) => Found | undefined,
): WebSearchResult[] {
  const results = new Map<string, WebSearchResult>()
  parseHtml(html).walk(node => {
    if (!isResult(node)) return true
    const found = read(node)
    if (found && !results.has(found.url)) {
      const { url, link, snippet } = found
      results.set(url, { title: link ? lineOf(link) : '', url, snippet: snippet ? lineOf(snippet) : '' })
    }
    return false
  })
  return [...results.values()]
}

function isAdvertisement(url: string): boolean {
  const { origin, pathname } = new URL(url)
  return (origin === DUCKDUCKGO && pathname === '/y.js') || /ad_provider|ad_domain/.test(url)
}

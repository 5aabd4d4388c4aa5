import type { ReactNode } from 'react'

const SPAN =
  /`(?<code>[^`]+)`|(?<url>\bhttps?:\/\/[^\s<>()[\]"'`*]*[^\s<>()[\]"'`*.,;:!?_])|\*\*(?<strong>[^*]+)\*\*|__(?<strong2>[^_]+)__|\*(?<em>[^*\s][^*]*)\*|_(?<em2>[^_\s][^_]*)_|\[/g

/** The text of one block: plain pieces and elements. Nothing inside an element is read again. */
export function renderInline(text: string): readonly ReactNode[] {
  const pieces: ReactNode[] = []
  const linkAt = linkFinder(text)
  const spans = new RegExp(SPAN)
  let end = 0
  for (let match = spans.exec(text); match; match = spans.exec(text)) {
    const link = match[0] === '[' ? linkAt(match.index) : undefined
    if (match[0] === '[' && !link) continue
    if (match.index > end) pieces.push(text.slice(end, match.index))
    pieces.push(link ? renderLink(link, match.index) : renderSpan(match.groups ?? {}, match.index))
    end = link?.end ?? spans.lastIndex
    spans.lastIndex = end
  }
  if (end < text.length) pieces.push(text.slice(end))
  return pieces
}

interface Link {
  readonly label: string
  readonly address: string
  readonly end: number
}

/**
 * Tells whether a link `[label](address)` begins at a bracket. Asked from left to right, it reads the text once,
 * however many brackets never close.
 */
function linkFinder(text: string): (open: number) => Link | undefined {
  const nextBracket = nextFrom(text, /\]/g)
  const nextStop = nextFrom(text, /[)\s]/g)
  return open => {
    const close = nextBracket(open + 1)
    if (close === open + 1 || text[close + 1] !== '(') return undefined
    const stop = nextStop(close + 2)
    if (stop === close + 2 || text[stop] !== ')') return undefined
    return { label: text.slice(open + 1, close), address: text.slice(close + 2, stop), end: stop + 1 }
  }
}

/** The next match at or after a position, or the text's end; each stretch is searched once. */
function nextFrom(text: string, pattern: RegExp): (from: number) => number {
  let found = -1
  return from => {
    if (found < from) {
      pattern.lastIndex = from
      found = pattern.exec(text)?.index ?? text.length
    }
    return found
  }
}

function renderLink({ label, address }: Pick<Link, 'label' | 'address'>, key: number): ReactNode {
  return (
    <span key={key} className="markdown-link" title={address}>
      {label}
    </span>
  )
}

function renderSpan(found: Readonly<Record<string, string | undefined>>, key: number): ReactNode {
  const { code, url, strong = found.strong2, em = found.em2 } = found
  if (code) return <code key={key}>{code}</code>
  if (url) return renderLink({ label: url, address: url }, key)
  return strong ? <strong key={key}>{strong}</strong> : <em key={key}>{em}</em>
}

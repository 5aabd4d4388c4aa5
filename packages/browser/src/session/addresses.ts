export type CheckedAddress =
  { readonly ok: true; readonly url: string } | { readonly ok: false; readonly reason: string }

const MAX_QUOTED = 120

/** The address that a model asks to open, or why it isn't opened. */
export function normalizeNavigationUrl(input: string): CheckedAddress {
  const text = input.trim()
  if (!text) return refused('The address is empty.')
  let address = text
  if (!/^https?:/i.test(text)) {
    // In "localhost:3000" a host stands before the colon.
    const scheme = /^([a-z][a-z\d+.-]*:)(?!\d)/i.exec(text)?.[1]
    if (scheme) {
      return refused(
        `Only web addresses (http or https) can be opened, not "${scheme.toLowerCase()}" addresses.`,
      )
    }
    const bare = text.replace(/^\/+/, '')
    address = `${isLocalHost(bare) ? 'http' : 'https'}://${bare}`
  }
  const quoted = `"${text.length > MAX_QUOTED ? `${text.slice(0, MAX_QUOTED)}…` : text}"`
  if (!URL.canParse(address)) return refused(`${quoted} is not a valid web address.`)
  const url = new URL(address)
  if (!/^https?:$/.test(url.protocol)) return refused('Only web addresses (http or https) can be opened.')
  if (!url.hostname) return refused(`${quoted} has no site name.`)
  if (url.username || url.password) {
    return refused(
      'Addresses with a user name or password in them are not allowed. Sign in on the page instead.',
    )
  }
  return { ok: true, url: url.href }
}

/** Whether an address without a scheme names this computer, where few sites have certificates. */
export function isLocalHost(bare: string): boolean {
  const host = bare
    .replace(/[/?#].*$/s, '')
    .replace(/:\d+$/, '')
    .toLowerCase()
  return /^(?:(?:.*\.)?localhost|127(?:\.\d{1,3}){3}|\[::1\]|0\.0\.0\.0)$/s.test(host)
}

/** Nothing is open there, or the browser's own message that a page can't be loaded. */
export function isBlankPage(url: string): boolean {
  return /^(?:about|chrome-error|edge-error):/i.test(url.trim())
}

/** The host with its port, as people name a site. */
export function siteOf(url: string): string {
  return (URL.canParse(url) && new URL(url).host) || url
}

export function hostnameOf(url: string): string | null {
  const host = URL.canParse(url) ? new URL(url).hostname.toLowerCase() : ''
  return host.replace(/^www\./, '') || null
}

export function sameSite(a: string, b: string): boolean {
  const host = hostnameOf(a)
  return host !== null && host === hostnameOf(b)
}

/**
 * Whether two hosts are parts of one site, as far as their names tell: "mail.example.com" and "api.example.com". Anybody may
 * register a name below "co.uk".
 */
export function isSameOwner(a: string, b: string): boolean {
  const ownerOf = (host: string) =>
    /(?:^|\.)([^.]+\.(?:[^.]{1,3}\.[a-z]{2}|[a-z][^.]+))$/.exec(host)?.[1] ?? host
  return ownerOf(a) === ownerOf(b) || a.endsWith(`.${b}`) || b.endsWith(`.${a}`)
}

/** The words of an address's path and query, also of one that is relative to its page. */
export function urlWords(url: string): readonly string[] {
  const base = 'https://page.invalid'
  if (!URL.canParse(url, base)) return []
  const { pathname, search } = new URL(url, base)
  const parts = `${pathname}${search}`.split(/[/?&;]/).map(decoded)
  return parts.flatMap(part => part.toLowerCase().split(/[^\p{L}\p{N}]+/u)).filter(Boolean)
}

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function refused(reason: string): CheckedAddress {
  return { ok: false, reason }
}

/** The address of a request, or nothing when its path would lead away from the base address. */
export function requestUrl(
  baseUrl: string,
  { path, query = {} }: { readonly path: string; readonly query?: Readonly<Record<string, string>> },
): URL | undefined {
  if (!URL.canParse(baseUrl) || !/^\/(?!\/)/.test(path) || LEADS_AWAY.test(path)) return undefined
  const base = new URL(baseUrl)
  const folder = base.pathname.replace(/\/+$/, '')
  const address = `${base.origin}${folder}${path}`
  if (!URL.canParse(address)) return undefined
  // Reading the address resolves what was written as "%2e%2e".
  const url = new URL(address)
  const isWithin = !folder || url.pathname === folder || url.pathname.startsWith(`${folder}/`)
  if (url.origin !== base.origin || !isWithin) return undefined
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value)
  return url
}

/** A backslash, a control character, or a segment of one or two dots. */
const LEADS_AWAY = /[\\\0-\x1f]|(?:^|\/)\.{1,2}(?:\/|$)/

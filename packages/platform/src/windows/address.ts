/** A web host of this ending exists nowhere, so a page of ours has a secure origin that nothing else can have. */
const ENDING = '.invalid'

/** The browser knows no other schemes, so an address like app://velmora/a becomes https://velmora.app.invalid/a. */
export function toWebAddress(url: string, scheme: string): string {
  const parsed = new URL(url)
  if (parsed.protocol !== `${scheme}:`) return parsed.href
  return new URL(`https://${parsed.host}.${scheme}${ENDING}${parsed.pathname}${parsed.search}${parsed.hash}`)
    .href
}

export function fromWebAddress(url: string, scheme: string): string {
  const parsed = URL.canParse(url) ? new URL(url) : null
  const ending = `.${scheme}${ENDING}`
  if (parsed?.protocol !== 'https:' || !parsed.host.endsWith(ending)) return url
  const host = parsed.host.slice(0, -ending.length)
  return `${scheme}://${host}${parsed.pathname}${parsed.search}${parsed.hash}`
}

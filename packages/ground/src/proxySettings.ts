/** The way out of a company's network, in the form in which HTTP clients take it. */
export interface ProxySettings {
  readonly httpProxy?: string
  readonly httpsProxy?: string
  /** The hosts that are asked directly. */
  readonly noProxy: string
}

/** As the environment names it; nothing where requests go out directly. */
export function proxySettings(env: NodeJS.ProcessEnv = process.env): ProxySettings | undefined {
  const named = (name: string) => (env[name] || env[name.toUpperCase()] || '').trim()
  const addressOf = (name: string) =>
    [named(name), named('all_proxy')]
      .map(proxy => decodable(proxy.includes('://') || !proxy ? proxy : `http://${proxy}`))
      // Other kinds, such as SOCKS, aren't spoken here.
      .find(proxy => /^https?:/i.test(proxy) && URL.canParse(proxy))
  const [httpProxy, httpsProxy, direct] = [
    addressOf('http_proxy'),
    addressOf('https_proxy'),
    named('no_proxy'),
  ]
  if (direct === '*' || !(httpProxy || httpsProxy)) return undefined
  return {
    ...(httpProxy && { httpProxy }),
    ...(httpsProxy && { httpsProxy }),
    noProxy: [direct, ...THIS_COMPUTER].filter(Boolean).join(','),
  }
}

/** The proxy that an address is asked through; nothing where it is asked directly. */
export function proxyFor({ protocol, hostname, port }: URL): string | undefined {
  const settings = proxySettings()
  if (!settings) return undefined
  const isDirect = settings.noProxy.split(/[\s,]+/).some(entry => {
    const [, name = entry, onPort] = /^(.*[^:]):(\d+)$/.exec(entry) ?? []
    const host = name.replace(/^\*?\./, '').toLowerCase()
    const isPort = !onPort || onPort === (port || (protocol === 'https:' ? '443' : '80'))
    return isPort && host !== '' && (hostname === host || hostname.endsWith(`.${host}`))
  })
  if (isDirect) return undefined
  return protocol === 'https:' ? (settings.httpsProxy ?? settings.httpProxy) : settings.httpProxy
}

/** Clients fail at a password with a percent sign, unless that is written as in any other address. */
function decodable(address: string): string {
  try {
    decodeURIComponent(address)
    return address
  } catch {
    return address.replaceAll('%', '%25')
  }
}

/** A proxy would look for the local model on its own computer. Some clients want the brackets, some don't. */
const THIS_COMPUTER = ['localhost', '127.0.0.1', '[::1]', '::1']

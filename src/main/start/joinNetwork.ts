import { setGlobalProxyFromEnv } from 'node:http'
import { getCACertificates, setDefaultCACertificates } from 'node:tls'
import { type Logger, messageOf, proxySettings } from '@velmora/ground'

/**
 * From here on, whatever Velmora asks itself trusts whom the system trusts and takes the proxy that the environment names:
 * in many a company nothing else gets out. Reading the certificates takes some 50 ms.
 */
export function joinNetwork(log: Logger): void {
  try {
    const trusted = [...getCACertificates('default'), ...getCACertificates('system')]
    // Most are among both, in lines of another length, and each takes its time.
    const each = new Map(trusted.map(text => [text.replace(/\s/g, ''), text]))
    setDefaultCACertificates([...each.values()])
  } catch (error) {
    log.warn(`the system's certificates can't be read: ${messageOf(error)}`)
  }
  const proxy = proxySettings()
  if (!proxy) return
  const { httpProxy, httpsProxy, noProxy } = proxy
  setGlobalProxyFromEnv({ http_proxy: httpProxy, https_proxy: httpsProxy, no_proxy: noProxy })
  // Its address may hold a password.
  log.info(`online through the proxy ${new URL(httpsProxy ?? httpProxy ?? '').host}`)
}

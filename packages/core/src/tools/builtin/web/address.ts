import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import { proxyFor } from '@velmora/ground'

/** Gives every address of a host. */
export type Resolve = (host: string) => Promise<readonly string[]>

export const LOCAL_REFUSAL = 'Local network addresses are not read.'
const ONLY_ENCRYPTED =
  'Behind the proxy of this network only https addresses can be read. Try the same address with https.'

/** Asks the system, which knows IPv4 and IPv6 addresses. */
export const resolveHost: Resolve = async host => {
  const found = await lookup(host, { all: true, verbatim: true })
  return found.map(({ address }) => address)
}

/**
 * Whether an address leads to this computer or its network. With IPv6 both usually have public addresses, and only a
 * firewall, which doesn't stand between them, keeps others out.
 */
export function isLocalAddress(ip: string): boolean {
  return isPrivateAddress(ip) || ownNetworks().check(ip, isIP(ip) === 6 ? 'ipv6' : 'ipv4')
}

/** Whether an address is of a kind that only local networks use, or of none. */
export function isPrivateAddress(ip: string): boolean {
  const version = isIP(ip)
  if (version === 4) return isPrivateIPv4(ip.split('.').map(Number))
  if (version === 0 || !URL.canParse(`http://[${ip}]`)) return true
  const text = new URL(`http://[${ip}]`).hostname.slice(1, -1)
  // An IPv4 address, plain or as networks that speak only IPv6 translate it.
  const [, high, low] = /^(?:::ffff:|64:ff9b::)([\da-f]+):([\da-f]+)$/.exec(text) ?? []
  if (high && low) {
    const [first, second] = [Number.parseInt(high, 16), Number.parseInt(low, 16)]
    return isPrivateIPv4([first >> 8, first & 255, second >> 8, second & 255])
  }
  return text === '::' || text === '::1' || /^(?:f[cdf]|fe[89ab])/.test(text)
}

/**
 * Gives the parsed address of a public page, or fails with the reason why it isn't read. The page itself isn't asked
 * for.
 */
export async function checkUrl(raw: string, resolve: Resolve): Promise<URL> {
  if (!URL.canParse(raw)) throw new Error(`"${raw.slice(0, 200)}" is not a web address.`)
  const url = new URL(raw)
  if (url.protocol !== 'https:' && url.protocol !== 'http:') {
    throw new Error('Only http and https addresses can be read.')
  }
  if (url.username || url.password) throw new Error('Addresses with a user name or password are not read.')
  const host = url.hostname.replace(/^\[|\]$|\.$/g, '')
  if (/^localhost$|\.(?:localhost|local|internal)$/.test(host)) throw new Error(LOCAL_REFUSAL)
  const addresses = isIP(host) ? [host] : await resolve(host).catch(() => undefined)
  if (!isIP(host) && proxyFor(url)) {
    // The proxy asks for the address once more, and may get another one. Only a certificate shows that it's the same host.
    if (url.protocol === 'http:') throw new Error(ONLY_ENCRYPTED)
    // In many a company the system knows only the company's own hosts. A name without a dot is always one of those.
    if (!addresses && host.includes('.')) return url
  }
  if (!addresses) throw new Error(`${host} could not be found.`)
  if (!addresses.length || addresses.some(isLocalAddress)) throw new Error(LOCAL_REFUSAL)
  return url
}

/**
 * Asked anew each time, since a computer may change its network. Of IPv4 only the computer's own addresses count: some
 * VPN programs give every host on the web an address of their own network.
 */
function ownNetworks(): BlockList {
  const own = new BlockList()
  for (const { address, cidr, family } of Object.values(networkInterfaces()).flatMap(found => found ?? [])) {
    const prefix = Number(cidr?.split('/')[1])
    if (family === 'IPv4') own.addAddress(address)
    else if (prefix > 0) own.addSubnet(address, prefix, 'ipv6')
  }
  return own
}

function isPrivateIPv4([a = 0, b = 0]: readonly number[]): boolean {
  return (
    a === 0 ||
    a === 10 ||
    a === 127 ||
    a >= 224 ||
    (a === 169 && b === 254) ||
    (a === 192 && b === 168) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 100 && b >= 64 && b <= 127)
  )
}

import { isLoopback } from '@velmora/ground'
import { ACCOUNT_ORIGIN } from '../../shared/accountService.ts'

/**
 * Where the account service is; empty while there is none. Only a build that isn't installed takes another address from
 * its environment.
 */
export function resolveApiOrigin(installed: boolean, env: NodeJS.ProcessEnv = process.env): string {
  const chosen = installed ? '' : env.VELMORA_API_ORIGIN?.trim()
  const origin = chosen || ACCOUNT_ORIGIN
  if (!origin) return ''
  const address = URL.parse(origin)
  const isSafe =
    address?.protocol === 'https:' || (address?.protocol === 'http:' && isLoopback(address.hostname))
  if (!address || !isSafe)
    throw new Error('The account service must be https:// (or this computer, in development).')
  return address.origin
}

/** Lets a development build through to a service that isn't public yet. */
export function protectedPreviewHeaders(
  installed: boolean,
  env: NodeJS.ProcessEnv = process.env,
): Readonly<Record<string, string>> {
  const token = installed ? '' : env.VELMORA_API_PROTECTION_TOKEN?.trim()
  return token ? { 'x-velmora-protection': token } : {}
}

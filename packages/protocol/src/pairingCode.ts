import { concat, fromBase64Url } from './bytes.ts'
import { sha256 } from './crypto.ts'

/** Without the characters that people mistake for one another. */
const SYMBOLS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** What both screens show while two devices pair: the same six characters, unless somebody stands between them. */
export async function pairingCode(hostKey: string, deviceKey: string): Promise<string> {
  const digest = await sha256(concat(fromBase64Url(hostKey), fromBase64Url(deviceKey)))
  const symbols = Array.from(digest.subarray(0, 6), byte => SYMBOLS.charAt(byte % SYMBOLS.length)).join('')
  return `${symbols.slice(0, 3)}-${symbols.slice(3)}`
}

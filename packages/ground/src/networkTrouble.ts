import { causesOf } from './causesOf.ts'
import { isRecord } from './json.ts'
import { messageOf } from './messageOf.ts'

/**
 * What the user can do about a connection that failed because of its certificate or the company's proxy; nothing for
 * other failures.
 */
export function networkTrouble(error: unknown): string | undefined {
  const causes = causesOf(error)
  const codes = causes.map(cause => (isRecord(cause) ? String(cause.code) : ''))
  if (codes.some(code => /^CERT_(?:NOT_YET_VALID|HAS_EXPIRED)$/.test(code))) return OUT_OF_DATE
  if (codes.some(code => REFUSED.test(code))) return UNTRUSTED
  const [, status] = PROXY_REFUSED.exec(causes.map(messageOf).join('\n')) ?? []
  return (
    status && `Your company's proxy refused the connection (${status}). ${status === '407' ? SIGN_IN : ASK}`
  )
}

const OUT_OF_DATE =
  "The connection's certificate isn't valid today. Check this computer's date and time, then try again."
const UNTRUSTED =
  "This computer doesn't trust the connection's certificate. If your company or an antivirus program checks what goes over the network, its certificate has to be installed on this computer: ask your administrator, then start Velmora again."
const SIGN_IN = 'It may want a name and password in HTTPS_PROXY.'
const ASK = 'Your administrator can allow it.'

/** As Node.js calls what OpenSSL finds wrong. */
const REFUSED =
  /^(?:ERR_TLS_)?CERT_|SELF_SIGNED_CERT|^UNABLE_TO_(?:GET_ISSUER|VERIFY_LEAF|DECRYPT_CERT|DECODE_ISSUER)|^INVALID_(?:CA|PURPOSE)$|^HOSTNAME_MISMATCH$|^PATH_LENGTH_EXCEEDED$/

/** Only the words of Node.js have the answer's status. A proxy that finds no way out itself answers with one of 500 on. */
const PROXY_REFUSED = /^Proxy response \((4\d\d)\)/m

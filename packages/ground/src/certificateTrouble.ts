import { causesOf } from './causesOf.ts'
import { isRecord } from './json.ts'

/** What the user can do about a connection that failed because of its certificate; nothing for other failures. */
export function certificateTrouble(error: unknown): string | undefined {
  const codes = causesOf(error).map(cause => (isRecord(cause) ? String(cause.code) : ''))
  if (codes.some(code => /^CERT_(?:NOT_YET_VALID|HAS_EXPIRED)$/.test(code))) return OUT_OF_DATE
  return codes.some(code => REFUSED.test(code)) ? UNTRUSTED : undefined
}

const OUT_OF_DATE =
  "The connection's certificate isn't valid today. Check this computer's date and time, then try again."
const UNTRUSTED =
  "This computer doesn't trust the connection's certificate. If your company or an antivirus program checks what goes over the network, its certificate has to be installed on this computer: ask your administrator, then start Velmora again."

/** As Node.js calls what OpenSSL finds wrong. */
const REFUSED =
  /^(?:ERR_TLS_)?CERT_|SELF_SIGNED_CERT|^UNABLE_TO_(?:GET_ISSUER|VERIFY_LEAF|DECRYPT_CERT|DECODE_ISSUER)|^INVALID_(?:CA|PURPOSE)$|^HOSTNAME_MISMATCH$|^PATH_LENGTH_EXCEEDED$/

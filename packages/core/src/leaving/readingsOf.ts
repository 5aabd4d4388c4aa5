import { domainToUnicode } from 'node:url'

/**
 * What can be read in a text that is sent: as it stands, cut into its parts, and in the codes that programs put texts into.
 * Of an address, from its host on.
 */
export function readingsOf(sent: string, isAddress: boolean): string[] {
  const host = isAddress ? (/^[^/?#]*/.exec(sent)?.[0] ?? '') : ''
  const plain = withoutEscapes((domainToUnicode(host) || host) + sent.slice(host.length))
  const parts = isAddress
    ? plain.replace(FIELD, '$1').split(/[/?&#]/)
    : // Counted pieces belong together.
      plain
        .replace(PLACE, '')
        .replace(FIELD, '$1')
        .replace(/\b\d{1,6}\b/g, '')
        .split('&')
  const codes: string[] = plain.match(/[\w+/-]{12,}/g) ?? []
  // In an address there is only room for a code in pieces.
  if (isAddress) codes.push(parts.join(''))
  return [plain, parts.join(' '), codes.map(fromBase64).join(' '), codes.map(fromHex).join(' ')]
}

/** The names of fields stand between the pieces of a text that was cut. */
const FIELD = /([?&#]|^)[\w[\].-]{1,60}=|"[^"\n]{0,60}"\s*:/gm
/** An address up to what it tells. */
const PLACE = /^\w+:\/\/[^/\s]+(?:[^?\s]*\?|\S*\/)/gm

/** Texts within addresses within addresses are escaped more than once. */
function withoutEscapes(text: string, depth = 3): string {
  const plain = text
    .replace(/(?:%[\da-f]{2})+/gi, bytes => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString())
    .replace(/\\u([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace(/\\[nrt]/g, ' ')
  return plain === text || depth === 0 ? plain : withoutEscapes(plain, depth - 1)
}

/** Nobody knows where the code begins, but there are only four ways to read it. */
function fromBase64(code: string): string {
  const signs = code
    .replaceAll('-', '+')
    .replaceAll('_', '/')
    .replace(/[^\w+/]/g, '')
  return [0, 1, 2, 3].map(from => Buffer.from(signs.slice(from), 'base64').toString()).join(' ')
}

function fromHex(code: string): string {
  const runs = code.match(/[\da-f]{8,}/gi) ?? []
  return runs.flatMap(run => [run, run.slice(1)].map(each => Buffer.from(each, 'hex').toString())).join(' ')
}

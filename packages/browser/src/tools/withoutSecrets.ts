import { isCredentialField } from '../consequence/fields.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'

const HIDDEN = '••••••'
/** The name comes from the page and may read like the marks behind it. */
const FIELD =
  /^( *- '?(?:text|search|combo)box(?: "(?:[^"\\]|\\.)*")?(?: \[(?!ref=)[^\]]*\])* \[ref=(\w+)\](?: \[[^\]]*\])*'?:)/

/** Hides what stands in the password fields of an outline: the server writes it out like any other text. */
export function withoutSecrets(outline: string, session: Pick<BrowserSession, 'element'>): string {
  /** The indentation of the password field whose content follows. */
  let field = Number.POSITIVE_INFINITY
  const lines = outline.split('\n').map(line => {
    const indent = line.search(/\S/)
    if (indent > field) return line.replace(/^( *- text: ).+$/, `$1${HIDDEN}`)
    const [, start, ref = ''] = FIELD.exec(line) ?? []
    const element = session.element(ref)
    const isSecret = element !== undefined && isCredentialField(element)
    field = isSecret ? indent : Number.POSITIVE_INFINITY
    return isSecret && line !== start ? `${start} ${HIDDEN}` : line
  })
  return lines.join('\n')
}

/** Hides what a step entered, and what stood in the field: the server's log of a failed step repeats both. */
export function withoutEntries(log: string): string {
  return log
    .replace(/^( *- (?:fill|elementHandle\.type)\(").*?("\))$/gms, `$1${HIDDEN}$2`)
    .replace(/( value=")[^"]*/g, `$1${HIDDEN}`)
}

import type { ToolResult } from '@velmora/core/tools'
import { contentToText } from '@velmora/core/tools'
import { errorLineIn } from '@velmora/mcp'
import { type Connection, type ConnectionTrouble, needsToken } from './types.ts'

type Described = Pick<Connection, 'service' | 'config'>

export function tokenMissing({ service }: Described): ConnectionTrouble {
  const detail = `The token for ${service} can't be read. Unlock your keyring if it is locked, or press “Replace token”.`
  return { kind: 'token', detail }
}

/** Its page is open now, or was left. */
export function signInTrouble({ service }: Described, isOpen: boolean): ConnectionTrouble {
  const detail = isOpen
    ? `${service} waits for you to sign in: finish in the page that it has opened in your browser.`
    : `${service} needs you to sign in. Press “Sign in”, then finish in your browser within ten minutes.`
  return { kind: 'server', detail, needsSignIn: true }
}

/** What the answer to a call says of the token: trouble, null when it is good, and nothing when that stays open. */
export function tokenTrouble(
  connection: Described,
  result: ToolResult,
): ConnectionTrouble | null | undefined {
  if (!needsToken(connection)) return undefined
  const text = `${result.error ?? ''}\n${contentToText(result.content)}`
  // Some services, such as Slack, answer with success and say only inside that it was none.
  const isFailure = !result.ok || /"ok"\s*:\s*false/.test(text)
  if (isFailure) return REFUSED.test(text) ? refusedToken(connection) : undefined
  return null
}

function refusedToken({ service }: Described): ConnectionTrouble {
  return {
    kind: 'token',
    detail: `${service} refuses the token: it may have expired or been revoked. Get a new one there and press “Replace token”.`,
  }
}

/** What a server says of a token that it doesn't take: then only a new one helps. */
export function isRefusal(text: string): boolean {
  return REFUSED.test(text)
}

/** Outside servers have no common word for it. */
const REFUSED =
  /\b(?:HTTP|status|error|code)\D{0,9}401\b|\bunauthori[sz]ed\b|\bnot_authed\b|\baccount_inactive\b|\b(?:invalid|expired|revoked|bad)[ _-](?:api[ _-]?|access[ _-]?)?(?:auth|token|key|credentials)\b|\b(?:token|key)[ _-](?:(?:is|was|has|been)[ _-])*(?:invalid|expired|revoked)\b/i

/** A server's next version may call its tools by other names. */
export function toolsTrouble(
  { service, config }: Described,
  published: readonly { readonly name: string }[],
): ConnectionTrouble | null {
  const tools = config.method === 'mcp' ? config.tools : []
  const gone = tools.filter(
    ({ enabled, mcpName }) => enabled && !published.some(({ name }) => name === mcpName),
  )
  if (gone.length === 0) return null
  const names = gone.map(({ mcpName }) => mcpName).join(', ')
  const detail = `${service} no longer has what you allowed: ${names}. It may have another name now. Press “Test”, then “Choose tools”.`
  return { kind: 'server', detail }
}

/** As many of its last lines may tell why a server ended; those before are of other days. */
const LAST_WORDS = 10

/** With its last words, by which a server may say that it was refused. */
export function serverTrouble(
  connection: Described,
  reason: string,
  lastWords: readonly string[],
): ConnectionTrouble {
  const { service } = connection
  if (needsToken(connection) && isRefusal(lastWords.slice(-LAST_WORDS).join('\n')))
    return refusedToken(connection)
  // Velmora has more patience than the server's own restarts.
  const why = [reason.replace(/; not restarting\.$/, '.'), errorLineIn(lastWords)].filter(Boolean).join(' ')
  return {
    kind: 'server',
    detail: `The program for ${service} doesn't run: ${why} Velmora keeps trying to start it. To try at once, press “Test”.`,
  }
}

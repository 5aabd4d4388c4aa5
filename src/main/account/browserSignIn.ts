import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import { Deferred } from '@velmora/ground'

export const SIGN_IN_TIMEOUT_MS = 600_000

interface SignInPage {
  readonly origin: string
  /** How the page calls this computer. */
  readonly name: string
  readonly openExternal: (url: string) => Promise<void> | void
  readonly timeoutMs?: number
}

export interface BrowserSignIn {
  /** The code that the browser brought, with what proves whose it is; nothing when it brought none in time. */
  readonly grant: Promise<{ readonly code: string; readonly codeVerifier: string } | undefined>
  cancel(): void
  /** Shows in the browser how it ended, and closes the way back. */
  end(succeeded: boolean): void
}

/**
 * Has the user sign in with their own browser, which comes back to a server on this computer. The code that it brings
 * is worth nothing without the verifier, which never leaves this process before.
 */
export async function startBrowserSignIn(options: SignInPage): Promise<BrowserSignIn> {
  const { origin, name, openExternal, timeoutMs = SIGN_IN_TIMEOUT_MS } = options
  const codeVerifier = randomBytes(32).toString('base64url')
  const challenge = createHash('sha256').update(codeVerifier).digest('base64url')
  const state = randomBytes(16).toString('base64url')
  const code = new Deferred<string | undefined>()
  const outcome = new Deferred<boolean>()

  const server = createServer(async (request, answer) => {
    const address = URL.parse(request.url ?? '/', 'http://localhost')
    if (address?.pathname !== '/callback') return showPage(answer, 404, 'Not found', 'Nothing here.')
    const { searchParams } = address
    if (searchParams.get('state') !== state)
      return showPage(answer, 400, 'This sign-in did not start here', 'Start again from the Velmora app.')
    code.resolve(searchParams.get('code') || undefined)
    const result = (await outcome.promise) ? 'signed-in' : 'failed'
    const location = `${origin}/app/desktop?${new URLSearchParams({ result, name })}`
    answer.writeHead(302, { location, connection: 'close', ...PRIVATE }).end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined

  const timer = setTimeout(() => code.resolve(undefined), timeoutMs).unref()
  const query = new URLSearchParams({ challenge, port: String(port), state, name })
  Promise.resolve()
    .then(() => openExternal(`${origin}/app/desktop?${query}`))
    .catch(error => code.reject(error))

  return {
    grant: code.promise.then(given => (given === undefined ? undefined : { code: given, codeVerifier })),
    cancel: () => code.resolve(undefined),
    end(succeeded) {
      clearTimeout(timer)
      outcome.resolve(succeeded)
      // The answer above is still on its way; everything else is idle and would keep the server open.
      server.close()
      server.closeIdleConnections()
    },
  }
}

const PRIVATE = { 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' }

function showPage(answer: ServerResponse, status: number, title: string, text: string): void {
  answer.writeHead(status, {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
    connection: 'close',
    ...PRIVATE,
  })
  answer.end(
    `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title><h1>${title}</h1><p>${text}</p></html>`,
  )
}

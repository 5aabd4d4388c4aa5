import type { GatedBrowser, GatedPage, PausedRequest, SeenCookie } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface SignIns {
  /** Tells if what waits would go out with another sign-in than it was made with. Gives what ends that. */
  watch(paused: PausedRequest, tell: () => Promise<unknown>): () => void
  /** Looks whether somebody has signed in or out meanwhile. Who sends something may just be doing so. */
  look(sent?: PausedRequest): Promise<void>
}

interface Watched {
  readonly url: string
  readonly authorization: string | undefined
  readonly first: Promise<readonly SeenCookie[]>
  /** Those that stood on pages already, such as in the form that is to be sent. */
  readonly passwords: Promise<readonly string[]>
  readonly tell: () => Promise<unknown>
  /** Since then, a password was sent, and another authorisation was used. */
  isPasswordSent: boolean
  isOtherUsed: boolean
}

/**
 * Knows a new sign-in from a session that its site only renews: before it, somebody gives a password, or what kept them signed
 * in goes before its time.
 */
export function watchSignIns(browser: GatedBrowser): SignIns {
  const watched = new Set<Watched>()
  const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : url)
  const authorizationOf = ({ request: { headers } }: PausedRequest) =>
    headers.Authorization ?? headers.authorization
  const passwordsOn = (page: GatedPage) => {
    const look = () => [...document.querySelectorAll('input[type=password]')].map(({ value }) => value)
    // A page behind a dialog doesn't answer.
    const late = new Promise<readonly string[]>(resolve => setTimeout(resolve, 1_000, []))
    return Promise.race([page.evaluate(look), late]).catch(() => [])
  }
  const passwordsNow = async () =>
    (await Promise.all(browser.pages().map(passwordsOn))).flat().filter(Boolean)
  const isOther = async ({ url, first, isPasswordSent, isOtherUsed }: Watched) => {
    const [before, now] = [await first, await browser.cookies(url)]
    const sameAs = (cookie: SeenCookie) =>
      now.find(({ name, domain, path }) =>
        [name, domain, path].every((part, at) => part === [cookie.name, cookie.domain, cookie.path][at]),
      )
    const lasts = ({ expires }: SeenCookie) => expires === -1 || expires * 1000 > Date.now()
    const isGone = (cookie: SeenCookie) => cookie.httpOnly && lasts(cookie) && !sameAs(cookie)
    const isChanged = (cookie: SeenCookie) => sameAs(cookie)?.value !== cookie.value
    return before.some(isGone) || (isPasswordSent && (isOtherUsed || before.some(isChanged)))
  }
  return {
    watch: (paused, tell) => {
      const { url } = paused.request
      const first = browser.cookies(url).catch(() => [])
      const own = {
        url,
        authorization: authorizationOf(paused),
        first,
        passwords: passwordsNow(),
        tell,
        isPasswordSent: false,
        isOtherUsed: false,
      }
      watched.add(own)
      return () => watched.delete(own)
    },
    look: async sent => {
      if (watched.size === 0) return
      const used = sent && authorizationOf(sent)
      const isGiving = sent !== undefined && sent.request.method !== 'GET'
      const given = isGiving ? await passwordsNow() : []
      for (const each of [...watched]) {
        const before = await each.passwords
        each.isPasswordSent ||= given.some(password => !before.includes(password))
        const isSameSite = sent !== undefined && originOf(sent.request.url) === originOf(each.url)
        each.isOtherUsed ||=
          isSameSite && each.authorization !== undefined && used !== undefined && used !== each.authorization
        if ((await isOther(each).catch(() => false)) && watched.delete(each)) await each.tell()
      }
    },
  }
}

declare const document: { querySelectorAll(selector: string): Iterable<{ readonly value: string }> }

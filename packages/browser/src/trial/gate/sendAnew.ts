import type { Origin } from './askDoor.ts'
import type { Tabs } from './followTabs.ts'
import type { GatedBrowser, GatedPage, PausedRequest } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface Resender {
  /** Has its page send what that had given up. Gives the status of the answer, if it went out: 0 for one that takes long. */
  send(paused: PausedRequest, from: Origin): Promise<number | undefined>
  /** Gives what a request stands for, if it is one of those. */
  take(paused: PausedRequest): Resent | undefined
}

export interface Resent {
  readonly before: PausedRequest
  /** From then on, it isn't tried again. */
  readonly noteSending: (status: Promise<number | undefined>) => void
}

interface Sending {
  readonly url: string
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: string
  readonly credentials: string
  readonly until: number
}

declare const fetch: (url: string, given: object) => Promise<unknown>

/** Sends once more, as it was, what the user agreed to only after its page had stopped waiting for them. */
export function sendAnew(browser: GatedBrowser, { ownerOf }: Pick<Tabs, 'ownerOf'>): Resender {
  const patienceMs = 6_000
  const expected = new Map<string, Resent>()
  const bodyOf = ({ request: { postDataEntries = [] } }: PausedRequest) =>
    Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'))).toString('base64')
  const nameOf = (paused: PausedRequest) =>
    JSON.stringify([paused.request.method, paused.request.url, bodyOf(paused)])
  const siteOf = (url = '') => (URL.canParse(url) ? new URL(url).origin : undefined)
  // The browser writes these itself.
  const isOwn = ([name]: readonly [string, string]) =>
    !/^(?:user-agent|referer|origin|cookie|host|connection|content-length|dnt|priority|cache-control|pragma|upgrade-.*|sec-.*|accept-.*)$/i.test(
      name,
    )
  /** Where the page's own code isn't known: many a page has put a `fetch` in its place that tries again, or adds things. */
  const evaluateBeside = async (page: GatedPage, run: (given: Sending) => unknown, given: Sending) => {
    const own = await browser.newCDPSession(page)
    try {
      const { frameTree } = await own.send('Page.getFrameTree', {})
      const { executionContextId } = await own.send('Page.createIsolatedWorld', {
        frameId: frameTree.frame.id,
      })
      const expression = `(${run})(${JSON.stringify(given)})`
      await own.send('Runtime.evaluate', { contextId: executionContextId, expression, awaitPromise: true })
    } finally {
      own.detach().catch(() => {})
    }
  }
  return {
    take: paused => {
      const name = expected.size > 0 ? nameOf(paused) : ''
      const found = expected.get(name)
      expected.delete(name)
      return found
    },
    send: async (paused, { pages, owner }) => {
      const { url, method, headers, postDataEntries = [] } = paused.request
      const site = siteOf(headers.Origin ?? headers.Referer ?? pages[0])
      // By the cookies of another site's page, it could do more than the page that wanted it.
      const page = browser.pages().find(each => siteOf(each.url()) === site && ownerOf(each) === owner)
      // What a file held is no longer known.
      if (!site || !page || postDataEntries.some(({ bytes }) => bytes === undefined)) return undefined
      const given = {
        url,
        method,
        headers: Object.fromEntries(Object.entries(headers).filter(isOwn)),
        body: bodyOf(paused),
      }
      const run = ({ url, method, headers, body, credentials, until }: Sending) => {
        // A page that hung meanwhile is no longer waited for.
        if (Date.now() > until) return undefined
        const bytes = Uint8Array.from(atob(body), letter => letter.charCodeAt(0))
        return fetch(url, { method, headers, credentials, ...(bytes.length > 0 && { body: bytes }) }).then(
          () => {},
          () => {},
        )
      }
      const name = nameOf(paused)
      // Some sites on another host take it only without cookies, and the browser asks them before it sends anything.
      for (const credentials of ['include', 'omit']) {
        const status = await new Promise<number | undefined>(resolve => {
          expected.set(name, { before: paused, noteSending: resolve })
          const end = () => resolve(undefined)
          evaluateBeside(page, run, { ...given, credentials, until: Date.now() + patienceMs }).then(end, end)
          setTimeout(end, patienceMs)
        })
        expected.delete(name)
        if (status !== undefined) return status
      }
      return undefined
    },
  }
}

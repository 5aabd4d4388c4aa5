import { join } from 'node:path'
import { isOneSite } from '@velmora/core/tools'
import { isRecord, JsonFile, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { hostnameOf } from '../session/addresses.ts'
import { scriptResult } from '../session/script.ts'

type Cookie = Readonly<Record<string, unknown>>

/** By its name alone: what it holds is the sign-in itself. */
interface LeftCookie {
  readonly name: string
  readonly domain: string
}

/**
 * The sites on which the user counts as signed in: those where they have been themselves, for as long as the browser has a
 * cookie that came to it then.
 */
export class SignedInSites {
  readonly #file: JsonFile<readonly LeftCookie[]>
  #left: Promise<readonly LeftCookie[]> | undefined

  constructor(profileDir: string) {
    this.#file = new JsonFile(join(profileDir, 'signed-in.json'), cookiesIn)
  }

  /** They go there now. If nobody learns how that ended, any cookie counts. */
  async begin(url: string): Promise<void> {
    const domain = hostnameOf(url)
    if (domain) await this.#keep([...(await this.#known()), { name: ANY, domain }])
  }

  /** Takes what their visit has left. */
  async end(left: readonly Cookie[]): Promise<void> {
    const known = (await this.#known()).filter(({ name }) => name !== ANY)
    const isNew = (cookie: LeftCookie) => !known.some(each => isSame(each, cookie))
    await this.#keep([...known, ...left.map(cookieIn).filter(isNew)])
  }

  async #keep(cookies: readonly LeftCookie[]): Promise<void> {
    this.#left = Promise.resolve(cookies)
    // On a full disk, this lasts until Velmora ends.
    await this.#file.write(cookies).catch(() => {})
  }

  /** The site of a page that the agent's browser shows, if the user is signed in there. */
  async siteOf(url: string, run: (script: string) => Promise<McpToolResult>): Promise<string | undefined> {
    const host = hostnameOf(url)
    const left = (await this.#known()).filter(({ domain }) => host && isOneSite(host, domain))
    if (!host || left.length === 0) return undefined
    const answer = await run(READ_COOKIES).catch(() => undefined)
    const now = answer && cookiesIn(scriptResult(answer))
    // Where nobody can tell, they may still be.
    const lasting = now ? left.filter(cookie => now.some(each => isSame(cookie, each))) : left
    return lasting.map(({ domain }) => domain).sort((a, b) => a.length - b.length)[0]
  }

  #known(): Promise<readonly LeftCookie[]> {
    this.#left ??= this.#file.read().then(
      left => left ?? [],
      () => [],
    )
    return this.#left
  }
}

const ANY = '*'

const READ_COOKIES = `async page => (await page.context().cookies()).map(({ name, domain }) => ({ name, domain }))`

function cookiesIn(content: unknown): readonly LeftCookie[] | undefined {
  return Array.isArray(content) ? content.filter(isRecord).map(cookieIn) : undefined
}

/** A cookie for a site and its parts has a dot before the site's name. */
function cookieIn(cookie: Cookie): LeftCookie {
  return { name: textIn(cookie, 'name'), domain: textIn(cookie, 'domain').replace(/^\.?(?:www\.)?/, '') }
}

function isSame(left: LeftCookie, now: LeftCookie): boolean {
  return left.name === ANY
    ? isOneSite(left.domain, now.domain)
    : left.name === now.name && left.domain === now.domain
}

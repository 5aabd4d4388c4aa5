import { join } from 'node:path'
import { isOneSite } from '@velmora/core/tools'
import { isRecord, JsonFile, type JsonRecord, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { hostnameOf } from '../session/addresses.ts'
import { scriptResult } from '../session/script.ts'
import { READ_KEPT } from './visit.ts'

/** A cookie, or what pages store, by its name alone: what it holds can be the sign-in itself. */
interface Kept {
  readonly name: string
  readonly domain: string
}

/**
 * The sites on which the user counts as signed in: those where they have been themselves, for as long as the browser
 * keeps something for them that came to it then.
 */
export class SignedInSites {
  readonly #file: JsonFile<readonly Kept[]>
  #left: Promise<readonly Kept[]> | undefined

  constructor(profileDir: string) {
    this.#file = new JsonFile(join(profileDir, 'signed-in.json'), keptIn)
  }

  /** They go there now. If nobody learns how that ended, whatever is kept for the site counts. */
  async begin(url: string): Promise<void> {
    const domain = hostnameOf(url)
    if (domain) await this.#keep([...(await this.#known()), { name: ANY, domain }])
  }

  /** Takes what their visit has left. */
  async end(left: readonly JsonRecord[]): Promise<void> {
    const known = (await this.#known()).filter(({ name }) => name !== ANY)
    const isNew = (kept: Kept) => !known.some(each => isSame(each, kept))
    await this.#keep([...known, ...left.map(keptOf).filter(isNew)])
  }

  /** The site of a page that the agent's browser shows, if the user is signed in there. */
  async siteOf(url: string, run: (script: string) => Promise<McpToolResult>): Promise<string | undefined> {
    const host = hostnameOf(url)
    const left = (await this.#known()).filter(({ domain }) => host && isOneSite(host, domain))
    if (!host || left.length === 0) return undefined
    const answer = await run(READ_KEPT).catch(() => undefined)
    const now = answer && keptIn(scriptResult(answer))
    // Where nobody can tell, they may still be.
    const lasting = now ? left.filter(kept => now.some(each => isSame(kept, each))) : left
    return lasting.map(({ domain }) => domain).sort((a, b) => a.length - b.length)[0]
  }

  async #keep(left: readonly Kept[]): Promise<void> {
    this.#left = Promise.resolve(left)
    // On a full disk, this lasts until Velmora ends.
    await this.#file.write(left).catch(() => {})
  }

  #known(): Promise<readonly Kept[]> {
    this.#left ??= this.#file.read().then(
      left => left ?? [],
      () => [],
    )
    return this.#left
  }
}

const ANY = '*'

function keptIn(content: unknown): readonly Kept[] | undefined {
  return Array.isArray(content) ? content.filter(isRecord).map(keptOf) : undefined
}

/** A cookie for a site and its parts has a dot before the site's name. */
function keptOf(record: Readonly<Record<string, unknown>>): Kept {
  return { name: textIn(record, 'name'), domain: textIn(record, 'domain').replace(/^\.?(?:www\.)?/, '') }
}

function isSame(left: Kept, now: Kept): boolean {
  return left.name === ANY
    ? isOneSite(left.domain, now.domain)
    : left.name === now.name && left.domain === now.domain
}

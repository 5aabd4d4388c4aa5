import type { AddressedLink } from '../consequence/classifyLink.ts'
import { sameSite } from './addresses.ts'

interface KnownLink {
  readonly labels: readonly string[]
  /** The address of the last page that showed it. */
  readonly page: string
}

const MAX_LINKS = 5_000

/** What links said on any page, by where they led. */
export class KnownLinks {
  /** The one that was seen last comes last. */
  readonly #links = new Map<string, KnownLink>()

  note(address: string, label: string, page: string | undefined): void {
    const url = URL.parse(address, page)?.href
    if (!url) return
    const { labels = [] } = this.#links.get(url) ?? {}
    this.#links.delete(url)
    this.#links.set(url, { labels: labels.includes(label) ? labels : [...labels, label], page: page ?? '' })
    const [oldest] = this.#links.keys()
    if (this.#links.size > MAX_LINKS && oldest !== undefined) this.#links.delete(oldest)
  }

  /**
   * Those among which a page showed an address, or else those of the last page of its site. "Wiki" does nothing to several projects
   * only since the menu of each has it.
   */
  around(url: string): readonly AddressedLink[] {
    const links = [...this.#links].filter(([other]) => sameSite(other, url))
    const [, shown] = links.find(([other]) => other === url) ?? links.at(-1) ?? []
    return links
      .filter(([, { page }]) => page === shown?.page)
      .map(([other, { labels }]) => ({ url: other, labels }))
  }
}

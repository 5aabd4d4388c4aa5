import type { PageRequest } from '../browser/PageRequest.ts'
import type { InterfaceScheme, PageRules, SchemeAnswer } from '../platform.ts'
import { fromWebAddress, toWebAddress } from './address.ts'
import type { PageHome } from './PageHome.ts'

/** The application's own pages, on their own scheme and under the application's rules. */
export class InterfaceHome implements PageHome, InterfaceScheme {
  #scheme = ''
  #answer: Parameters<InterfaceScheme['serve']>[0] = async () => ({ status: 404, headers: {} })
  #rules: PageRules = { request: () => false, refused: () => {} }

  register(name: string): void {
    this.#scheme = name
  }

  serve(answer: Parameters<InterfaceScheme['serve']>[0]): void {
    this.#answer = answer
  }

  guard(rules: PageRules): void {
    this.#rules = rules
  }

  toWeb(url: string): string {
    return toWebAddress(url, this.#scheme)
  }

  fromWeb(webAddress: string): string {
    return fromWebAddress(webAddress, this.#scheme)
  }

  answer({ method, url }: PageRequest): Promise<SchemeAnswer> | null {
    const own = this.fromWeb(url)
    return own === url ? null : this.#answer({ method, url: own })
  }

  request(url: string): boolean {
    return this.#rules.request(url)
  }

  refused(attempt: 'navigation' | 'window', url: string): void {
    this.#rules.refused(attempt, this.fromWeb(url))
  }
}

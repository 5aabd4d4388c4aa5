import { type JsonRecord, parseRecord, recordsIn, textIn } from '@velmora/ground'

/** Where one text is kept as the system's other secrets are, or not at all. */
export interface SealedText {
  get(): string | undefined
  set(text: string): Promise<void>
  delete(): Promise<void>
}

/** What sites were given to the browser's own question for a name and password, which it forgets when it ends. */
export class SiteLogins {
  readonly #sealed: SealedText | undefined
  /** Since the start, also where nothing can be sealed. */
  #known: readonly JsonRecord[] | undefined

  constructor(sealed?: SealedText) {
    this.#sealed = sealed
  }

  all(): readonly JsonRecord[] {
    return this.#known ?? recordsIn(parseRecord(this.#sealed?.get() ?? '') ?? {}, 'logins')
  }

  for(url: string): JsonRecord | undefined {
    return this.all().find(login => isSameOrigin(login, url))
  }

  async keep(logins: readonly JsonRecord[]): Promise<void> {
    const text = JSON.stringify({ logins })
    if (text === JSON.stringify({ logins: this.all() })) return
    this.#known = logins
    // Without protected storage, the user signs in again after the next start.
    await (logins.length > 0 ? this.#sealed?.set(text) : this.#sealed?.delete())?.catch(() => {})
  }

  forget(url: string): Promise<void> {
    return this.keep(this.all().filter(login => !isSameOrigin(login, url)))
  }
}

function isSameOrigin(login: JsonRecord, url: string): boolean {
  const own = textIn(login, 'url')
  return URL.canParse(own) && URL.canParse(url) && new URL(own).origin === new URL(url).origin
}

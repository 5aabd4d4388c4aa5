import { messageOf, textIn } from '@velmora/ground'
import type { AccountApi } from './AccountApi.ts'
import { type BrowserSignIn, startBrowserSignIn } from './browserSignIn.ts'
import { computerName } from './computerName.ts'

interface Collaborators {
  readonly api: AccountApi
  readonly openExternal: (url: string) => Promise<void> | void
  /** Goes on with the new session; what fails there fails the sign-in. */
  readonly accept: (token: string) => Promise<void>
  readonly failed: (problem: string) => void
  readonly changed: () => void
}

/** Brings the user through their browser to a new session. */
export class SignIn {
  readonly #with: Collaborators
  #running: { readonly done: Promise<void>; cancel(): void } | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  get isRunning(): boolean {
    return this.#running !== undefined
  }

  /** Joins one that is under way; a second browser page never opens. */
  async run(): Promise<void> {
    const { api, failed, changed } = this.#with
    if (!this.#running) {
      const unready = await api.serviceProblem()
      if (unready) {
        failed(unready)
        changed()
        return
      }
      // Somebody else may have begun meanwhile.
      if (!this.#running) this.#begin()
    }
    await this.#running?.done
  }

  cancel(): void {
    this.#running?.cancel()
  }

  #begin(): void {
    const { api, openExternal, changed } = this.#with
    const page = startBrowserSignIn({ origin: api.origin, name: computerName(), openExternal })
    const cancel = () => void page.then(({ cancel }) => cancel()).catch(() => {})
    this.#running = { done: this.#finish(page), cancel }
    changed()
  }

  async #finish(opening: Promise<BrowserSignIn>): Promise<void> {
    const { api, accept, failed, changed } = this.#with
    let succeeded = false
    try {
      const { grant } = await opening
      const given = await grant
      if (given) {
        const token = textIn(await api.call('/api/desktop/token', given), 'token')
        if (!token) throw new Error('The account service sent no session. Try again.')
        await accept(token)
        succeeded = true
      } else failed('Sign-in was not completed.')
    } catch (error) {
      failed(messageOf(error))
    }
    await opening.then(page => page.end(succeeded)).catch(() => {})
    this.#running = undefined
    changed()
  }
}

import { FIRST_REQUESTS } from '../shared/bridge/index.ts'

type Ask = (method: string, args: readonly unknown[]) => Promise<unknown>

/** Sends the page's first requests while its own code is still on the way, and gives each answer once. */
export class FirstAnswers {
  readonly #answers = new Map<string, Promise<unknown>>()

  constructor(document: EventTarget, ask: Ask) {
    // The page's files are asked for by then, and come first.
    const askAll = () => {
      for (const { method, args } of FIRST_REQUESTS) {
        const answer = ask(method, args)
        answer.catch(() => undefined)
        this.#answers.set(keyOf(method, args), answer)
      }
    }
    document.addEventListener('readystatechange', askAll, { once: true })
    // Later the page wants to know how things are then.
    document.addEventListener('DOMContentLoaded', () => this.#answers.clear(), { once: true })
  }

  take(method: string, args: readonly unknown[]): Promise<unknown> | undefined {
    const key = keyOf(method, args)
    const answer = this.#answers.get(key)
    this.#answers.delete(key)
    return answer
  }
}

function keyOf(method: string, args: readonly unknown[]): string {
  return JSON.stringify([method, args])
}

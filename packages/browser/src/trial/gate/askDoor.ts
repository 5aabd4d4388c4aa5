import type { SentRequest } from '../SentRequest.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

/** Where something comes from that is sent. */
export interface Origin {
  /** The page, and those that opened it as a window. */
  readonly pages: readonly string[]
  /** The task's page whose tab it is. */
  readonly owner?: string | undefined
  /** It is sent by a page that has given way to another. */
  readonly isLeaving?: boolean
}

/** Where the gate asks what may go out. */
export interface GateLine {
  readonly url: string
  readonly key: string
}

export interface Answer {
  /** While the user is asked, it waits. */
  readonly decision: 'go' | 'refuse' | 'wait'
  /** Nobody is asked about it yet, so that no step need end for it. */
  readonly isQuiet?: boolean
  /** The request that went out in place of this one. Its answer is for both. */
  readonly sharedBy?: number
}

export interface Counts {
  /** How much nobody has judged yet, and how much waits for the user. */
  unjudged: number
  waiting: number
  changedAt: number
  /** The addresses of what waits without a question. */
  readonly quiet: Set<string>
}

export interface AskedDoor {
  /** Those of one task's page: what another one sends is no concern of its steps. */
  countsOf(owner: string | undefined): Counts
  tell<Told>(said: object): Promise<Told>
  /** Gives the first answer. */
  ask(
    wish: Origin & { readonly request: SentRequest; readonly isByClock?: boolean },
  ): Promise<Answer & { readonly id: number }>
  /** Gives the last answer, once there is one. */
  decisionOn(id: number): Promise<Answer>
  /** Whoever wanted to send it no longer waits for an answer. */
  giveUp(id: number): void
}

declare const fetch: (url: string, wish: object) => Promise<{ json<Told>(): Promise<Told> }>

export function askDoor({ url, key }: GateLine): AskedDoor {
  const counts = new Map<string, Counts>()
  const countsOf = (owner = '') => {
    const own = counts.get(owner) ?? { unjudged: 0, waiting: 0, changedAt: 0, quiet: new Set<string>() }
    counts.set(owner, own)
    return own
  }
  const tell = async <Told>(said: object): Promise<Told> => {
    const headers = { authorization: key }
    const answer = await fetch(url, { method: 'POST', headers, body: JSON.stringify(said) })
    return await answer.json<Told>()
  }
  /** By number, ends what waits. */
  const waiting = new Map<number, () => unknown>()
  const noteOver = (id: number) => {
    waiting.get(id)?.()
    if (waiting.delete(id)) for (const own of counts.values()) own.changedAt = Date.now()
  }
  let count = 0
  return {
    countsOf,
    tell,
    ask: async wish => {
      const id = ++count
      const own = countsOf(wish.owner)
      own.unjudged++
      // Nothing goes out because a question was lost.
      const answer: Answer = await tell<Answer>({ kind: 'wish', id, ...wish }).catch(() => ({
        decision: 'refuse',
      }))
      own.unjudged--
      own.changedAt = Date.now()
      const { url } = wish.request
      if (answer.decision === 'wait' && answer.isQuiet) {
        own.quiet.add(url)
        waiting.set(id, () => own.quiet.delete(url))
      } else if (answer.decision === 'wait') {
        own.waiting++
        waiting.set(id, () => own.waiting--)
      }
      return { ...answer, id }
    },
    giveUp: id => {
      noteOver(id)
      tell({ kind: 'gaveUp', id }).catch(() => {})
    },
    decisionOn: async id => {
      for (;;) {
        // The user may take a night, in which the computer sleeps.
        const answer: Answer | undefined = await tell<Answer>({ kind: 'decision', id }).catch(() => undefined)
        if (!answer) await new Promise(resolve => setTimeout(resolve, 500))
        else if (answer.decision !== 'wait') {
          noteOver(id)
          return answer
        }
      }
    },
  }
}

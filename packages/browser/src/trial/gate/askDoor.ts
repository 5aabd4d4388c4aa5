// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

/** Where the gate asks what may go out. */
export interface GateLine {
  readonly url: string
  readonly key: string
}

export interface Answer {
  /** While the user is asked, it waits. */
  readonly decision: 'go' | 'refuse' | 'wait'
  /** The request that went out in place of this one. Its answer is for both. */
  readonly sharedBy?: number
}

export interface AskedDoor {
  /** How much nobody has judged yet, and how much waits for the user. */
  readonly counts: { unjudged: number; waiting: number; changedAt: number }
  tell<Told>(said: object): Promise<Told>
  /** Gives the first answer. */
  ask(wish: object): Promise<Answer & { readonly id: number }>
  /** Gives the last answer, once there is one. */
  decisionOn(id: number): Promise<Answer>
}

declare const fetch: (url: string, wish: object) => Promise<{ json<Told>(): Promise<Told> }>

export function askDoor({ url, key }: GateLine): AskedDoor {
  const counts = { unjudged: 0, waiting: 0, changedAt: 0 }
  const tell = async <Told>(said: object): Promise<Told> => {
    const headers = { authorization: key }
    const answer = await fetch(url, { method: 'POST', headers, body: JSON.stringify(said) })
    return await answer.json<Told>()
  }
  let count = 0
  return {
    counts,
    tell,
    ask: async wish => {
      const id = ++count
      counts.unjudged++
      // Nothing goes out because a question was lost.
      const answer: Answer = await tell<Answer>({ kind: 'wish', id, ...wish }).catch(() => ({
        decision: 'refuse',
      }))
      counts.unjudged--
      if (answer.decision === 'wait') counts.waiting++
      counts.changedAt = Date.now()
      return { ...answer, id }
    },
    decisionOn: async id => {
      for (;;) {
        // The user may take a night, in which the computer sleeps.
        const answer: Answer | undefined = await tell<Answer>({ kind: 'decision', id }).catch(() => undefined)
        if (!answer) await new Promise(resolve => setTimeout(resolve, 500))
        else if (answer.decision !== 'wait') {
          counts.waiting--
          counts.changedAt = Date.now()
          return answer
        }
      }
    },
  }
}

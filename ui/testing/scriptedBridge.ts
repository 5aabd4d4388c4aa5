import { type AppEvent, BRIDGE_METHODS, type VelmoraBridge } from '../../src/shared/bridge/index.ts'

type Requests = Omit<VelmoraBridge, 'onEvent'>

/** What the main process answers, by method; a thrown error reaches the page as the refusal's message. */
export type Answers = {
  [M in keyof Requests]?: (
    ...args: Parameters<Requests[M]>
  ) => Awaited<ReturnType<Requests[M]>> | ReturnType<Requests[M]>
}

export interface Call {
  readonly method: string
  readonly args: readonly unknown[]
}

/** The page's bridge without a main process: answers from a table, records every request, sends events. */
export class ScriptedBridge {
  /** Every request since the start, oldest first. */
  readonly calls: Call[] = []
  readonly #answers: Answers
  readonly #listeners = new Set<(event: AppEvent) => void>()

  constructor(answers: Answers) {
    this.#answers = { ...answers }
  }

  /** Changes answers from now on. */
  answer(answers: Answers): void {
    Object.assign(this.#answers, answers)
  }

  /** The arguments of each request of one method. */
  callsOf(method: keyof Requests): readonly (readonly unknown[])[] {
    return this.calls.filter(call => call.method === method).map(call => call.args)
  }

  async request(method: string, args: readonly unknown[]): Promise<unknown> {
    this.calls.push({ method, args })
    const answer: ((...args: never[]) => unknown) | undefined = this.#answers[method as keyof Requests]
    if (!answer) throw new Error(`No answer is scripted for ${method}.`)
    return answer(...(args as never[]))
  }

  send(event: AppEvent): void {
    for (const listener of this.#listeners) listener(event)
  }

  /** The bridge object for code that runs in this process. */
  get bridge(): VelmoraBridge {
    const requests = Object.keys(BRIDGE_METHODS).map(method => [
      method,
      (...args: unknown[]) => this.request(method, args),
    ])
    const onEvent: VelmoraBridge['onEvent'] = listener => {
      this.#listeners.add(listener)
      return () => this.#listeners.delete(listener)
    }
    return { ...Object.fromEntries(requests), onEvent }
  }
}

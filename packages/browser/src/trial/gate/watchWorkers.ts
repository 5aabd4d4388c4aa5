import type { GatedBrowser, GatedPage } from './serverBrowser.ts'
import type { PageSaid } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

interface Reply {
  readonly result?: { readonly objectId?: string }
}

interface ToWorker {
  readonly sessionId: string
  readonly message: string
}

type Tell = (
  event: 'Target.attachedToTarget' | 'Target.receivedMessageFromTarget',
  told: Pick<ToWorker, 'sessionId'> & Partial<ToWorker>,
) => void

/**
 * Has each worker of a page, and each that those start, run a script before its own code. What the script says by `say`, `hear`
 * answers.
 */
export async function watchWorkers(
  browser: GatedBrowser,
  page: GatedPage,
  script: string,
  hear: (worker: object, said: PageSaid) => Promise<unknown>,
): Promise<void> {
  const session = await browser.newCDPSession(page)
  const [ATTACHED, RECEIVED] = ['Target.attachedToTarget', 'Target.receivedMessageFromTarget'] as const
  const SEND = 'Target.sendMessageToTarget'
  const say = '__say'
  // Workers have no other way to answer them.
  const expression = `(() => {
    const tell = self.${say}
    delete self.${say}
    const answers = []
    const say = said => new Promise(resolve => tell(JSON.stringify({ to: answers.push(resolve) - 1, said })));
    (${script})(say)
    return (to, answer) => answers[to](answer)
  })()`
  const attaching = {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: false,
    filter: [{ type: 'worker' }],
  } as const
  /** Hears what the browser tells of the workers that a page or a worker starts. */
  const watch = (send: (message: ToWorker) => Promise<unknown>) => {
    const workers = new Map<string, { readonly made: Promise<Reply>; readonly tell: Tell }>()
    let count = 0
    const replies = new Map<number, (reply: Reply) => void>()
    const ask = async (sessionId: string, method: string, params = {}) => {
      const id = ++count
      const reply = new Promise<Reply>(resolve => replies.set(id, resolve))
      await send({ sessionId, message: JSON.stringify({ id, method, params }) })
      return await reply
    }
    const begin = (sessionId: string) => {
      ask(sessionId, 'Runtime.addBinding', { name: say }).catch(() => {})
      const made = ask(sessionId, 'Runtime.evaluate', { expression })
      made.catch(() => {})
      // It may start others.
      const tell = watch(message => ask(sessionId, SEND, message))
      workers.set(sessionId, { made, tell })
      ask(sessionId, 'Target.setAutoAttach', attaching).catch(() => {})
      ask(sessionId, 'Runtime.runIfWaitingForDebugger').catch(() => {})
    }
    const tell: Tell = (event, { sessionId, message = '{}' }) => {
      if (event === ATTACHED) return begin(sessionId)
      const { id, result, method, params } = JSON.parse(message)
      replies.get(id)?.(result)
      replies.delete(id)
      const worker = workers.get(sessionId)
      if (method === ATTACHED || method === RECEIVED) worker?.tell(method, params)
      if (method !== 'Runtime.bindingCalled' || !worker) return
      const { to, said } = JSON.parse(params.payload)
      const answer = async () => {
        const value = await hear(worker, said)
        await ask(sessionId, 'Runtime.callFunctionOn', {
          objectId: (await worker.made).result?.objectId,
          functionDeclaration: 'function (to, answer) { this(to, answer) }',
          arguments: [{ value: to }, { value }],
        })
      }
      answer().catch(() => {})
    }
    return tell
  }
  const tell = watch(message => session.send(SEND, message))
  for (const event of [ATTACHED, RECEIVED] as const) session.on(event, told => tell(event, told))
  await session.send('Target.setAutoAttach', attaching)
}

import type { GatedBrowser, GatedPage } from './serverBrowser.ts'
import type { PageSaid } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

interface Reply {
  readonly result?: { readonly objectId?: string }
}

/** Has each worker of a page run a script before its own code. What the script says by `say`, `hear` answers. */
export async function watchWorkers(
  browser: GatedBrowser,
  page: GatedPage,
  script: string,
  hear: (worker: object, said: PageSaid) => Promise<unknown>,
): Promise<void> {
  const session = await browser.newCDPSession(page)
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
  const workers = new Map<string, Promise<Reply>>()
  let count = 0
  const replies = new Map<number, (reply: Reply) => void>()
  const ask = async (sessionId: string, method: string, params = {}) => {
    const id = ++count
    const reply = new Promise<Reply>(resolve => replies.set(id, resolve))
    await session.send('Target.sendMessageToTarget', {
      sessionId,
      message: JSON.stringify({ id, method, params }),
    })
    return await reply
  }
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    ask(sessionId, 'Runtime.addBinding', { name: say }).catch(() => {})
    const made = ask(sessionId, 'Runtime.evaluate', { expression })
    workers.set(sessionId, made)
    made.catch(() => {})
    ask(sessionId, 'Runtime.runIfWaitingForDebugger').catch(() => {})
  })
  session.on('Target.receivedMessageFromTarget', ({ sessionId, message }) => {
    const { id, result, method, params } = JSON.parse(message)
    replies.get(id)?.(result)
    replies.delete(id)
    const worker = workers.get(sessionId)
    if (method !== 'Runtime.bindingCalled' || !worker) return
    const { to, said } = JSON.parse(params.payload)
    const answer = async () => {
      const value = await hear(worker, said)
      await ask(sessionId, 'Runtime.callFunctionOn', {
        objectId: (await worker).result?.objectId,
        functionDeclaration: 'function (to, answer) { this(to, answer) }',
        arguments: [{ value: to }, { value }],
      })
    }
    answer().catch(() => {})
  })
  await session.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: false,
    filter: [{ type: 'worker' }],
  })
}

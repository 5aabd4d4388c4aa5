import { expect, it } from 'vitest'
import { PageRecovery } from './PageRecovery.ts'
import { BrowserSession } from './session/BrowserSession.ts'

/** What becomes of a browser that went silent, when it answers these tools only. */
async function recover(answering: readonly string[]) {
  const called: string[] = []
  const answer = async (name: string) => {
    called.push(name)
    if (!answering.includes(name)) throw new Error('No answer.')
    const text = name === 'browser_tabs' ? '### Result\n- 0: (current) [Mails](https://mail.example/)' : ''
    return { content: [{ type: 'text', text }], isError: false }
  }
  const session = new BrowserSession()
  const stopServer = async () => void called.push('stop')
  const closeStuck = async () => false
  const server = { call: answer, closeStuck, find: () => answer('browser_tabs') }
  const recovery = new PageRecovery({ server, session, navigationTimeoutMs: 1_000, stopServer })
  const result = await recovery.afterStuckCall({ readOnly: false, timeoutMs: 45_000 })
  return { called, page: session.page().kind, error: JSON.stringify(result.error) }
}

it('answers a question that the browser waits for, and ends the browser only when that doesn’t help', async () => {
  const asked = await recover(['browser_handle_dialog', 'browser_tabs'])
  expect(asked).toMatchObject({ called: ['browser_handle_dialog', 'browser_tabs'], page: 'page' })
  expect(asked.error).toContain('since a page asked something')
  const stuck = await recover([])
  expect(stuck).toMatchObject({
    called: ['browser_handle_dialog', 'browser_navigate', 'stop'],
    page: 'unknown',
  })
})

import { expect, it } from 'vitest'
import { PageRecovery } from './PageRecovery.ts'
import { BrowserSession } from './session/BrowserSession.ts'

const SHOWS_MAILS = { browser_tabs: '### Result\n- 0: (current) [Mails](https://mail.example/)' }

/** What becomes of a browser that went silent, when it gives these answers only. */
async function recover(answers: Readonly<Record<string, string>>) {
  const called: string[] = []
  const answer = async (name: string, input: object = {}) => {
    called.push(name)
    const text = answers[`${name} ${JSON.stringify(input)}`] ?? answers[name]
    if (text === undefined) throw new Error('No answer.')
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
  const asked = await recover({ browser_handle_dialog: '', ...SHOWS_MAILS })
  expect(asked).toMatchObject({ called: ['browser_handle_dialog', 'browser_tabs'], page: 'page' })
  expect(asked.error).toContain('since a page asked something')
  const stuck = await recover({})
  expect(stuck).toMatchObject({
    called: ['browser_handle_dialog', 'browser_navigate', 'stop'],
    page: 'unknown',
  })
})

it('leaves a silent page that asks whether one wants to go, and says that the tab is blank only once it is', async () => {
  const asked = {
    browser_navigate:
      '### Modal state\n- ["beforeunload" dialog with message ""]: can be handled by browser_handle_dialog',
    'browser_handle_dialog {"accept":true}': '',
  }
  const left = await recover({ ...asked, browser_tabs: '### Result\n- 0: (current) [](about:blank)' })
  expect(left).toMatchObject({ page: 'blank', error: expect.stringContaining('now shows a blank page') })
  const stays = await recover({ ...asked, ...SHOWS_MAILS })
  expect(stays.called.at(-1)).toBe('stop')
  expect(stays.error).not.toContain('blank page')
})

import { type Json, type PageEnding, ToolRegistry, type UserPage } from '@velmora/core'
import { answer, call, TestTools, testEngine, testTool } from '@velmora/core/testing'
import { Deferred } from '@velmora/ground'
import { expect, it, vi } from 'vitest'
import { QuestionPages } from './QuestionPages.ts'

/** A task that came to a page and asks its user to sign in there, with a window that the test closes. */
async function askToSignIn(options: readonly string[] = [], next = 'open') {
  const shown = 'https://mail.example/login'
  const tools = new TestTools([
    testTool('open', { run: () => answer('', { data: shown }), resources: () => ['browser'] }),
    testTool('send', { class: 'communicate', resources: () => ['browser'] }),
  ])
  const window = new Deferred<PageEnding>()
  const page = { closed: window.promise, toFront: vi.fn(), close: vi.fn(async () => window.resolve('lost')) }
  const pages = {
    resource: 'browser',
    addressIn: (data: Json) => (typeof data === 'string' ? data : undefined),
    keepPlace: vi.fn(),
    unsentBeside: vi.fn((_: string): readonly string[] => []),
    open: vi.fn(async (): Promise<UserPage> => page),
  }
  const provider = Object.assign(tools, { id: 'browser', userPages: pages })
  const script = [call('open'), call('task_ask_user', { question: 'Sign in, please.', options }), call(next)]
  const { engine, store } = await testEngine({
    script: [...script, { text: 'Read.' }],
    providers: [provider],
  })
  const questions = new QuestionPages({ engine, store, registry: new ToolRegistry([provider]) })
  questions.follow()
  const { id } = engine.createTask({ intent: 'Read my mail' })
  await engine.idle()
  return { engine, questions, id, pages, page, window, calls: () => store.listToolCalls(id) }
}

it.each(['changed', 'unchanged'] as const)(
  'goes on when the user closes the page, %s as far as can be told',
  async ending => {
    const { engine, questions, id, pages, page, window, calls } = await askToSignIn()
    expect(pages.keepPlace).toHaveBeenCalledOnce()
    const closed = questions.open(id)
    expect(pages.open).toHaveBeenCalledWith(id, 'https://mail.example/login')
    expect(engine.locks.owner('browser')).not.toBeNull()
    void questions.open(id)
    await vi.waitFor(() => expect(page.toFront).toHaveBeenCalledTimes(2), 10_000)
    window.resolve(ending)
    await closed
    await engine.idle()
    expect(calls()[1]?.resultText).toContain('I opened the page')
    expect(calls()[2]?.state).toBe('succeeded')
    await expect(questions.open(id)).rejects.toThrow('There is no question about a page any more.')
  },
)

it.each([
  ['lost', []],
  ['unchanged', ['The red one', 'The blue one']],
] as const)(
  'leaves the question standing after a page that was %s, with %j to choose from',
  async (ending, options) => {
    const { engine, questions, id, window } = await askToSignIn(options)
    const closed = questions.open(id)
    window.resolve(ending)
    await closed
    await engine.idle()
    expect(engine.getTaskDetail(id)?.task.state).toBe('awaiting_clarification')
  },
)

it('closes the page with the question', async () => {
  const { engine, questions, id, page, calls } = await askToSignIn()
  const closed = questions.open(id)
  engine.answerClarification(id, 'Done')
  await closed
  await engine.idle()
  expect(page.close).toHaveBeenCalledOnce()
  expect(calls()[1]?.resultText).toContain('Done')
  expect(calls()[2]?.state).toBe('succeeded')
})

it('opens no window while another task asks about its own page, which would be lost', async () => {
  const { engine, questions, id, page, pages } = await askToSignIn([], 'send')
  const other = engine.createTask({ intent: 'Send the answer', title: 'Answer Ben' })
  await engine.idle()
  expect(engine.getTaskDetail(other.id)?.task.state).toBe('awaiting_approval')
  await expect(questions.open(id)).rejects.toThrow('“Answer Ben” waits for your decision')
  expect(pages.open).not.toHaveBeenCalled()
  expect(page.toFront).not.toHaveBeenCalled()

  const [approval] = engine.getTaskDetail(other.id)?.approvals ?? []
  const free = engine.reserve('browser', 'another task')
  engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  await expect(questions.open(id)).rejects.toThrow('“Answer Ben” has yet to do what you agreed to')
  free?.()
  await engine.idle()
  pages.unsentBeside.mockReturnValue([other.id])
  await expect(questions.open(id)).rejects.toThrow('“Answer Ben” has written something')
  expect(pages.open).not.toHaveBeenCalled()
})

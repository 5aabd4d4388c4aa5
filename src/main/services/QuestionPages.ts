import type {
  Approval,
  EngineEvent,
  PageEnding,
  SqliteStore,
  TaskEngine,
  TaskState,
  ToolCall,
  ToolRegistry,
  UserPage,
  UserPages,
} from '@velmora/core'
import { isRecord, UserError } from '@velmora/ground'

/** How far back the step may lie that a question is about. */
const NEAR_CALLS = 10
/** As tasks read it that wait for the browser. */
const HOLDER = 'the page that you opened'
/** Many a sign-in leaves no trace that could be told from a look. */
const WENT_ON =
  'I opened the page, did there what it needed, and closed it. Go on from what it shows now, and ask again if something is missing.'

interface Sources {
  readonly store: Pick<SqliteStore, 'listToolCalls'>
  readonly registry: Pick<ToolRegistry, 'userPages'>
}

/** The address of the page that a question came up on, if it did. */
export function questionPage({ store, registry }: Sources, call: ToolCall): string | null {
  const pages = registry.userPages()
  if (!pages) return null
  const before = store.listToolCalls(call.taskId, Math.max(0, call.seq - 1 - NEAR_CALLS), NEAR_CALLS)
  const addresses = before
    .filter(({ seq }) => seq < call.seq)
    .map(({ resultData }) => pages.addressIn(resultData))
  return addresses.findLast(address => address !== undefined) ?? null
}

function offersChoice({ resultData }: ToolCall): boolean {
  const control = isRecord(resultData) ? resultData.control : undefined
  return isRecord(control) && Array.isArray(control.options) && control.options.length > 0
}

interface Deps {
  readonly engine: Pick<TaskEngine, 'reserve' | 'answerClarification' | 'subscribe'>
  readonly store: Pick<
    SqliteStore,
    'listToolCalls' | 'findToolCallsByState' | 'getToolCall' | 'listApprovals' | 'getApproval' | 'getTask'
  >
  readonly registry: Pick<ToolRegistry, 'userPages' | 'resolve'>
}

interface Shown {
  readonly page: Promise<UserPage>
  /** Settles when the page is closed, and the task goes on if it can. */
  readonly over: Promise<void>
}

/** Shows the user the page that an agent's question came up on, for as long as the question stands. */
export class QuestionPages {
  readonly #deps: Deps
  /** By the id of the call that asks. */
  readonly #shown = new Map<string, Shown>()

  constructor(deps: Deps) {
    this.#deps = deps
  }

  /** Listens to the engine until it is told to stop. */
  follow(): () => void {
    return this.#deps.engine.subscribe(event => this.#hear(event))
  }

  /** Ends when the page is closed. One that is open already comes to the front. */
  async open(taskId: string): Promise<void> {
    const call = this.#deps.store
      .findToolCallsByState(['awaiting_answer'])
      .find(waiting => waiting.taskId === taskId)
    const url = call && questionPage(this.#deps, call)
    if (!url) throw new UserError('There is no question about a page any more.')
    const { page, over } = this.#shown.get(call.id) ?? this.#show(call, url)
    page.then(({ toFront }) => toFront()).catch(() => {})
    await over
  }

  #show(call: ToolCall, url: string): Shown {
    const pages = this.#deps.registry.userPages()
    if (!pages) throw new UserError("The agent's browser is not running. Restart Velmora to try again.")
    const reason = this.#whyNotYet(call.taskId, pages)
    if (reason) throw new UserError(reason)
    const free = this.#deps.engine.reserve(pages.resource, HOLDER)
    if (!free) throw new UserError('Another task is at a step in the browser. Try again in a moment.')
    const page = pages.open(call.taskId, url)
    const shown = { page, over: this.#untilClosed(call, page, free) }
    this.#shown.set(call.id, shown)
    return shown
  }

  /** The window takes the place of the whole browser, and so of what other tasks have on their pages. Says what comes first. */
  #whyNotYet(taskId: string, pages: UserPages): string | undefined {
    const { store, registry } = this.#deps
    const titleIn = (id: string | undefined, isMeant: (state: TaskState) => boolean) => {
      const task = id === undefined || id === taskId ? null : store.getTask(id)
      return task && isMeant(task.state) ? `“${task.title}”` : undefined
    }
    const isOnPage = ({ action }: Approval) => registry.resolve(action.tool)?.provider.userPages !== undefined
    const [asking] = store
      .listApprovals({ states: ['pending'] })
      .filter(isOnPage)
      .flatMap(approval => titleIn(approval.taskId, state => state === 'awaiting_approval') ?? [])
    if (asking)
      return `${asking} waits for your decision about a page of its own, which would be lost. Decide that first, then open this page.`
    const [agreed] = store
      .findToolCallsByState(['awaiting_approval', 'waiting_for_resource'])
      .flatMap(call => (call.approvalId === null ? [] : (store.getApproval(call.approvalId) ?? [])))
      .filter(approval => approval.state === 'approved' && isOnPage(approval))
      .flatMap(approval => titleIn(approval.taskId, state => state !== 'paused') ?? [])
    if (agreed)
      return `${agreed} has yet to do what you agreed to, on a page of its own that would be lost. Open this page once that is done.`
    const writing = titleIn(pages.unsentBeside(taskId)[0], () => true)
    return writing
      ? `${writing} has written something on a page of its own that isn’t sent yet, and would be lost. Open this page once that task is done, or stop it first.`
      : undefined
  }

  async #untilClosed({ id, taskId }: ToolCall, page: Promise<UserPage>, free: () => void): Promise<void> {
    let ending: PageEnding = 'lost'
    try {
      ending = await (await page).closed
    } finally {
      this.#shown.delete(id)
      free()
    }
    const { engine, store } = this.#deps
    const call = store.getToolCall(id)
    if (call?.state !== 'awaiting_answer' || ending === 'lost') return
    // Whoever has to choose may only have looked.
    if (ending === 'changed' || !offersChoice(call))
      engine.answerClarification(taskId, WENT_ON, 'application')
  }

  #hear(event: EngineEvent): void {
    if (event.type !== 'toolcall.updated') return
    const { toolCall } = event
    if (toolCall.state !== 'awaiting_answer') {
      this.#shown
        .get(toolCall.id)
        ?.page.then(({ close }) => close())
        .catch(() => {})
    } else if (questionPage(this.#deps, toolCall)) {
      this.#deps.registry.userPages()?.keepPlace(toolCall.taskId)
    }
  }
}

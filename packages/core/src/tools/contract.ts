import type { Json } from '@velmora/ground/json'
import type { Sending } from '../leaving/ReadTexts.ts'
import type { Grants } from '../policy/rules.ts'
import type { ActionDraft, Lasting, Leaving } from '../types/action.ts'
import type { Agent } from '../types/agent.ts'
import type { Approval, ApprovalDetail } from '../types/approval.ts'
import type { Task } from '../types/task.ts'
import type { CallVerification } from '../types/toolCall.ts'

/**
 * A family of tools with one life cycle. Expected failures come back as results with `ok` false, never as
 * exceptions.
 */
export interface ToolProvider {
  readonly id: string
  readonly title: string
  start(): Promise<void>
  stop(): Promise<void>
  status(): ProviderStatus
  /** Asked for at every look-up, so it must be cheap and its order stable. */
  list(): readonly ToolDescriptor[]
  execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult>
  /**
   * Looks at what a call would do, just before the user is asked about it, who may say no. So it executes, writes and
   * sends nothing, whatever the input names and whatever it finds there: it starts no program of anybody else, looks up
   * no host and follows no link to another computer. It also tells nothing of what the user has yet to allow. When it
   * fails or takes more than a few seconds, the user is asked without it.
   */
  foresee?(name: string, input: ToolInput, ctx: ForeseeContext): Promise<Foresight>
  /** Each task has a place of its own there, so that it can look ahead also while another one uses these tools. */
  readonly looksBeside?: boolean
  /** Told every few seconds while a call waits for the user's decision: what the user decides on must stay there. */
  stayReady?(): void
  /** Asked as often: whether what the user is to decide about can't happen any more. Then the question is taken back. */
  takeBack?(taskId: string, toolCallId: string): boolean
  /** Waits for what the steps of a task have put off, before it ends. Gives what never happened, or what is to be asked. */
  finish?(taskId: string, signal: AbortSignal): Promise<string | LateDeed | undefined>
  /** The user has decided about something that came late. */
  settleLate?(taskId: string, isAgreed: boolean): void
  readonly userPages?: UserPages
}

/** Something that a call causes only after its end, such as what a page sends a while after it was clicked. */
export interface LateDeed {
  /** The name of that call's tool. */
  readonly tool: string
  /** In the words of that call. */
  readonly action: ActionDraft
  readonly details: readonly ApprovalDetail[]
}

/** Lets the user go on by hand on a page that a task came to, above all to sign in there. */
export interface UserPages {
  /** What the provider's tools lock. */
  readonly resource: string
  /** The address of the page that a result shows, by its `data`: null for a blank page, nothing for other results. */
  addressIn(data: Json): string | null | undefined
  /** The user may take long to come: what the browser forgets when it closes is noted. */
  keepPlace(taskId: string): void
  /** Other tasks at work that have something on their pages which is yet to be sent, and would be lost by `open`. */
  unsentBeside(taskId: string): readonly string[]
  /** Opens the page in a window for the user alone. No tool of the provider may run before it is closed. */
  open(taskId: string, url: string): Promise<UserPage>
}

/** `changed` when something shows that the user did something there; `lost` when it was not the user who closed it. */
export type PageEnding = 'changed' | 'unchanged' | 'lost'

export interface UserPage {
  readonly closed: Promise<PageEnding>
  toFront(): void
  close(): Promise<void>
}

export type ProviderState = 'ready' | 'starting' | 'degraded' | 'failed' | 'stopped' | 'unsupported'

export interface ProviderStatus {
  readonly id: string
  readonly title: string
  readonly state: ProviderState
  /** One line for the user. */
  readonly detail: string
  readonly toolCount: number
}

export type ToolCategory =
  'task' | 'agents' | 'files' | 'browser' | 'terminal' | 'memory' | 'desktop' | 'connection'

/** A call's input after it has passed the tool's schema; each tool reads the members its schema promises. */
export type ToolInput = Readonly<Record<string, unknown>>

export interface ClassifyContext {
  readonly task: Task
  readonly toolCallId: string
  /** Providers that touch paths, programs or sites check these again themselves. */
  readonly grants: Grants
  /**
   * What of the user's files goes along with an address that is opened, or with anything else that is sent: whoever sends
   * something asks this first, and the user by `asksBefore`.
   */
  carries?(sent: string | Sending): Leaving | undefined
}

export interface ToolDescriptor {
  readonly name: string
  readonly title: string
  /** What the model reads. */
  readonly description: string
  readonly inputSchema: Readonly<Record<string, unknown>>
  readonly provider: string
  readonly category: ToolCategory
  /** Works without the mouse and keyboard. */
  readonly background: boolean
  readonly readOnly: boolean
  readonly idempotent: boolean
  /** Must not have effects. */
  classify(input: ToolInput, ctx: ClassifyContext): ActionDraft
  readonly timeoutMs: number
  /** The user sees a call of it at work and can stop it; its time doesn't count toward the task's limit. */
  readonly mayTakeHours?: true
  /** The lock names a call needs; without it, a call locks the mouse and keyboard only if it needs them. */
  resources?(input: ToolInput): readonly string[]
  /** What it works on is gone once Velmora ends, and any question about it is in vain. */
  readonly lapses?: true
  /** What nobody was asked about is only tried, and changes nothing before the tool calls `takesEffect`. */
  readonly triesFirst?: true
  /** Set on the tools of a connection: only agents that hold that connection are offered them. */
  readonly connectionId?: string
}

export interface ToolContext extends ClassifyContext {
  readonly agent: Agent
  /** What the user read and agreed to, where this call was asked about. */
  readonly approved?: Pick<Approval, 'action' | 'details'> &
    Partial<Pick<Approval, 'requestedAt' | 'decidedBy'>>
  /** What the user's answer for every run holds for, where it stands in for a question. The tool checks that it does. */
  readonly permitted?: Lasting
  /** The folder in which the user allowed new texts, where that stands in for a question. The tool checks that it does. */
  readonly newTextsIn?: string
  readonly idempotencyKey: string
  /** Fires on pause, cancel and the tool's time limit; long operations must stop then. */
  readonly signal: AbortSignal
  /** Fires when the user stops a call that may take hours. The task goes on, with what the tool gives by then. */
  readonly stopped?: AbortSignal
  /** Waits for what the task's other steps have put off. Gives what never happened, or what is to be asked. */
  finish?(): Promise<string | LateDeed | undefined>
  /** Records that from here on the call may change something. Throws where that can't be saved: then it mustn't. */
  takesEffect?(): void
  /** Begins the call's time anew, since the tool shows that it is at work; for an hour at most. */
  isAtWork?(): void
  /**
   * The version of a file that the agent last saw or wrote, as results told it by `version` beside `path`, without an
   * `isKnown` that says otherwise.
   */
  versionSeen?(path: string): string | undefined
  /** What the conversation's agents have read in which something was hidden from them. */
  hiddenBefore?(): HiddenBefore
  /** How many characters the task's model takes in at once. Earlier results make room for new ones. */
  room?(): number
  /** Records a line in the task's history. */
  log(message: string): void
}

export interface HiddenBefore {
  /** By path, the versions in which files were read. */
  readonly files: ReadonlyMap<string, ReadonlySet<string>>
  /** Whether such a line was read anywhere but on the web. */
  hasLine(line: string): boolean
}

export type ForeseeContext = ClassifyContext & Pick<ToolContext, 'signal' | 'versionSeen' | 'hiddenBefore'>

export type Foresight =
  | {
      readonly possible: true
      /** What the call amounts to, now that the tool has looked. */
      readonly action?: ForeseenAction
      readonly details?: readonly ApprovalDetail[]
      /** Of the file that the call deletes. With it, several deletions that can be undone may be approved at once. */
      readonly version?: string
      /** Of the page or window that the call acts on. It is never stored. */
      readonly picture?: ImagePart
      /** The user decides about this first, and then the call is judged anew. */
      readonly late?: LateDeed
    }
  /** The call can't work whatever the user decides: the model gets this result, and nobody is asked. */
  | { readonly possible: false; readonly result: ToolResult }

export type ForeseenAction = Partial<Pick<ActionDraft, 'summary' | 'consequential' | 'reversible'>> & {
  /** Given as nothing, no answer can last any more. */
  readonly lasting?: Lasting | undefined
}

export type ImagePart = Extract<ContentPart, { readonly type: 'image' }>

export type ContentPart =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'image'; readonly mediaType: string; readonly dataBase64: string }

/** Most are made by `found`, `applied`, `refusal` and `failure`, which stand beside this file. */
export interface ToolResult {
  readonly ok: boolean
  readonly content: readonly ContentPart[]
  /** For the engine and the interface; never shown to the model. */
  readonly data?: Json
  readonly error?: string
  /** The end of the error that is for the agent alone. */
  readonly advice?: string | undefined
  /** A failed result with `unknown` leaves the call uncertain. */
  readonly sideEffect: 'none' | 'applied' | 'unknown'
  /** The text came from outside the program, so the model sees it fenced as data. */
  readonly untrusted: boolean
  /** The site that showed this, where the user is signed in: that makes it theirs, as a file's text is. */
  readonly signedInOn?: string
  readonly verification?: CallVerification
  /**
   * Nothing was done, because the user hasn't read this, or with the side effect `applied` only what they had agreed to
   * before. The engine asks, and makes the call again.
   */
  readonly unread?: readonly ApprovalDetail[]
  /** It has no consequence and can be undone. */
  readonly isHarmless?: true
  /** Nothing was done: the user decides about this first. Then the call is judged anew, whatever they decided. */
  readonly late?: LateDeed
  /** The call has begun, and turned out to do more than it was judged by. That waits until the engine has judged it again. */
  readonly judgeAgain?: true
  /** What an answer to that would hold for, if it can last. */
  readonly lasting?: Lasting | undefined
  /** Asks the engine to pause the task after recording the result. */
  readonly interrupt?: { readonly reason: string; readonly detail: string }
}

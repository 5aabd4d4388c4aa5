import {
  type ActionClass,
  type ActionDraft,
  ALWAYS_ASK_CLASSES,
  type Problem,
  summaryWith,
  type Target,
  type ToolInput,
  type ToolResult,
} from '@velmora/core/tools'
import { maskedAddress, textIn } from '@velmora/ground'
import type { McpToolMapping, McpToolResult } from '@velmora/mcp'
import { labelOf } from '../consequence/fields.ts'
import { isKnownHarmless } from '../consequence/isKnownHarmless.ts'
import { askedFor, type ConsequenceVerdict, HARMLESS, mostSevere } from '../consequence/verdict.ts'
import { siteOf } from '../session/addresses.ts'
import { REF_PATTERN } from '../session/ariaSnapshot.ts'
import type { AnswerFacts, BrowserSession, PageState } from '../session/BrowserSession.ts'
import type { Entry } from '../session/Entry.ts'
import type { PageView } from '../session/PageReading.ts'
import type { PageFacts } from '../session/pageFacts.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import type { Trust } from '../trial/Press.ts'
import { buildResult, type ResultExtras } from './results.ts'

// What the browser's tools are written with.

export interface ToolSetting {
  readonly session: BrowserSession
  readonly profileDir: string
  readonly outputDir: string
  readonly navigationTimeoutMs: number
  readonly actionTimeoutMs: number
}

/** One tool of the automation server, as agents are offered it, with all that is special about it. */
export type BrowserToolSpec = ViewingTool | ActingTool

interface AnyTool {
  readonly name: string
  readonly title: string
  readonly description: string
  readonly inputSchema: Readonly<Record<string, unknown>>
  readonly readOnly: boolean
  readonly idempotent: boolean
  readonly timeoutMs: number
  /** The elements that the input names. The last is the one that the step presses. */
  refs?(input: ToolInput): readonly string[]
  /** What must hold once the step is allowed. */
  prepare?(input: ToolInput): Promise<Prepared>
  toServerArgs(input: ToolInput, view: PageView): ToolInput
  result?(input: ToolInput, facts: AnswerFacts): ResultExtras
}

/** Those of the server's tools that only look at a page, or open another. */
export type ViewingCall =
  | 'browser_navigate'
  | 'browser_navigate_back'
  | 'browser_snapshot'
  | 'browser_take_screenshot'
  | 'browser_console_messages'
  | 'browser_wait_for'
  | 'browser_tabs'
  | 'browser_pdf_save'

/** Looks at a page, or opens another. */
export interface ViewingTool extends AnyTool {
  readonly name: ViewingCall
  /** It leads to a page by itself. */
  readonly opensPage?: boolean
  /** It also runs where nobody knows what the tab shows. */
  readonly runsAnywhere?: boolean
  classify(input: ToolInput, view: PageView): ActionDraft
  /** What is done in place of one call of the server's tool. */
  run?(input: ToolInput, hands: ViewingHands): Promise<ToolResult>
  readonly judge?: undefined
}

/** Does something to the page. What that may cause, and what is done, can't be told apart. */
export interface ActingTool extends AnyTool {
  readonly readOnly: false
  /** What it may cause. Where that is open, a trial finds it out. */
  judge(input: ToolInput, view: PageView): ConsequenceVerdict
  /** Gets the whole verdict, which is harmless as long as only a trial can tell, and can't change it. */
  describe(input: ToolInput, view: PageView, verdict: ConsequenceVerdict): StepDescription
  act(input: ToolInput, hands: ActingHands): Promise<ToolResult>
  /** What it puts into fields that hold no secret. */
  enters?(input: ToolInput, view: PageView): readonly Entry[]
  /** The names of the files that it gives to the page. */
  uploads?(input: ToolInput): readonly string[]
  /** Whether the step only fills in fields, and leaves them. */
  isFilling?(input: ToolInput): boolean
  /** Whether the step goes to whatever has the focus. */
  usesFocus?(input: ToolInput, view: PageView): boolean
  /** What was kept back may be a part of the step: once that is sent, it runs again for the rest. */
  readonly hasParts?: boolean
  /** It answers a dialog or a file chooser, and is nothing without one. */
  readonly isAnswer?: boolean
}

/** What a question says of a step, beside what it is likely to cause. */
interface StepDescription {
  readonly summary: string
  readonly targets: readonly Target[]
  /** Unless said otherwise, no step is. */
  readonly reversible?: boolean
}

/** The input that a step runs with, or why it doesn't. */
export type Prepared =
  | { readonly ok: true; readonly input: ToolInput }
  | { readonly ok: false; readonly message: string | Problem }

interface AnyHands {
  /** The page as it is now. */
  readonly view: PageView
  /** What the step amounts to, by the server's answer to it. */
  resultOf(answer: McpToolResult, input?: ToolInput, facts?: PageFacts): ToolResult
}

/** What a step can do that doesn't act on a page. */
export interface ViewingHands extends AnyHands {
  call(tool: ViewingCall, args: ToolInput): Promise<McpToolResult>
  /** Answers what the page asks in a dialog of the browser's own as "Cancel" does. */
  dismiss(): Promise<McpToolResult>
  /** Lists, opens, chooses or closes tabs of the task's own. */
  tabs(args: ToolInput): Promise<McpToolResult>
  /** Reads the whole page. */
  read(): Promise<PageAnswer>
  /** Ends a browser that nothing else helps. The next call starts another. */
  endBrowser(): Promise<void>
  /** For a site that asks for a name and password before it shows anything. True once it takes what is known. */
  signInAgain(url: string): Promise<boolean>
}

/** The only way to act on a page: whatever the page then wants to send is judged before it goes out. */
export interface ActingHands extends AnyHands {
  /** The step was done before, and its page gave up sending what the user has agreed to since. */
  readonly isAgain: boolean
  /** Runs a script that acts on the page. */
  act(code: string): Promise<ToolResult>
  /** Gives the page what it asks for in a dialog or a file chooser, while it takes no script. */
  answer(tool: 'browser_handle_dialog' | 'browser_file_upload', args: ToolInput): Promise<ToolResult>
  /** Reads the page once more after something was done to it. */
  look(): Promise<PageView>
}

/** The server's outline of a page, and what the page's code says beside it. */
export interface PageAnswer {
  readonly answer: McpToolResult
  readonly facts: PageFacts
}

/** Says both ways what passes between model and server. */
export type BrowserMapping = AnyMapping &
  (
    | { readonly acting: ActingTool; readonly viewing: undefined }
    | { readonly acting: undefined; readonly viewing: ViewingTool }
  )

interface AnyMapping extends McpToolMapping, Pick<AnyTool, 'refs' | 'prepare'> {
  /** What tells the step from others. */
  stepOf(input: ToolInput, view: PageView): string
  /** What may go out for the step while nobody was asked about it. */
  trustIn(input: ToolInput, view: PageView): Trust
  classify(input: ToolInput, view?: PageView): ActionDraft
  toServerArgs(input: ToolInput, view?: PageView): ToolInput
  fromServerResult(answer: McpToolResult, input: ToolInput, facts?: PageFacts): ToolResult
}

/** Every step takes it, so one task at a time drives the browser. */
export const BROWSER_RESOURCE = 'browser'

export function defineMapping({ session }: ToolSetting, spec: BrowserToolSpec): BrowserMapping {
  const { name, readOnly } = spec
  const acting = spec.judge ? spec : undefined
  const stepOf = (input: ToolInput, view: PageView) => {
    const focused = acting?.usesFocus?.(input, view) ? view.focused()?.ref : undefined
    return JSON.stringify([name, spec.toServerArgs(input, view), focused])
  }
  const judge = (input: ToolInput, view: PageView): ConsequenceVerdict => {
    const { isOpen, mayStay, ...verdict } = acting?.judge(input, view) ?? HARMLESS
    const found = acting && view.foundFor(stepOf(input, view))
    if (found) return mostSevere([found, verdict])
    // What a site has saved in the browser, it sends later, also when the user says no.
    return isOpen && (mayStay || !view.savesHere()) ? { ...HARMLESS, isOpen } : verdict
  }
  return {
    ...spec,
    ...(spec.judge ? { acting: spec, viewing: undefined } : { acting: undefined, viewing: spec }),
    mcpName: name,
    category: 'browser',
    background: true,
    resources: () => [BROWSER_RESOURCE],
    stepOf,
    trustIn: (input, view) => {
      const pressed = acting?.usesFocus?.(input, view)
        ? view.focused()
        : view.element(spec.refs?.(input).at(-1) ?? '')
      const { isOpen, isAgreed } = judge(input, view)
      if (isAgreed) return 'agreed'
      const isHarmless = !acting?.enters && !isOpen && isKnownHarmless(pressed)
      return isHarmless ? 'harmless' : 'open'
    },
    classify: (input, view = session) => {
      if (!spec.judge) return spec.classify(input, view)
      const verdict = judge(input, view)
      const { summary, targets, reversible } = spec.describe(input, view, verdict)
      return judgedDraft(verdict, summary, targets, reversible)
    },
    toServerArgs: (input, view = session) => spec.toServerArgs(input, view),
    fromServerResult: (raw, input, pageFacts) => {
      const facts = session.apply(name, raw, input, pageFacts)
      return buildResult(raw, facts, session.page(), readOnly, spec.result?.(input, facts) ?? {})
    },
  }
}

/** Unless said otherwise, only looking and opening pages can be taken back. */
export function browserDraft(
  cls: ActionClass,
  summary: string,
  targets: readonly Target[],
  reversible = cls === 'observe' || cls === 'navigate',
): ActionDraft {
  return {
    class: cls,
    summary,
    targets,
    consequential: ALWAYS_ASK_CLASSES.includes(cls),
    reversible,
    needsForeground: false,
  }
}

/** What a verdict says of a step, with its reason at the end of the summary. */
export function judgedDraft(
  verdict: ConsequenceVerdict,
  summary: string,
  targets: readonly Target[],
  reversible?: boolean,
): ActionDraft {
  return {
    ...browserDraft(verdict.cls, summary, targets, reversible),
    ...summaryWith(summary, askedFor(verdict)),
  }
}

export function refField(description?: string) {
  return {
    type: 'string',
    pattern: REF_PATTERN,
    maxLength: 24,
    description: description ?? 'Ref in the latest browser_snapshot, such as "e12".',
  }
}

/** Reads the references that an input names under these names. */
export function refsIn(...names: readonly string[]): (input: ToolInput) => readonly string[] {
  return input => names.map(name => textIn(input, name)).filter(Boolean)
}

/** Models say more freely what they mean when they have a place for it; nothing reads it. */
export const NOTE = {
  type: 'string',
  maxLength: 300,
  description: 'Optional note. Only the ref counts.',
}

/** Cut between words at a length that an approval card can show. */
export function clipText(text: string, max: number): string {
  const line = text.replace(/\s+/g, ' ').trim()
  if (line.length <= max) return line
  const start = line.slice(0, max + 1).replace(/\s+\S{0,20}$/, '')
  return `${start.slice(0, max)}…`
}

export function where(page: PageState): string {
  if (page.kind === 'page') return `on ${siteOf(page.url)}`
  return page.kind === 'blank' ? 'on a blank tab' : 'on a page Velmora has lost track of'
}

export function pageTargets(page: PageState): readonly Target[] {
  return page.kind === 'page' ? [{ kind: 'url', value: maskedAddress(page.url) }] : []
}

export function describeElement(element: SnapshotElement | undefined, ref: string, max = 120): string {
  if (!element) return `element ${ref}`
  const label = labelOf(element)
  return label ? `${element.role} "${clipText(label, max)}"` : `${element.role} ${ref} (no label)`
}

/** Binds an approval to the element as it was described, and to what is entered there. */
export function elementTarget(element: SnapshotElement | undefined, ref: string, suffix = ''): Target {
  const described = element
    ? describeElement(element, ref, 300)
    : `element ${ref} (not in the latest snapshot)`
  return textTarget(described + suffix)
}

export function textTarget(value: string): Target {
  return { kind: 'text', value }
}

/**
 * Names an element to the automation server. Given a bare reference, it looks for a selector, and finds none for many a
 * button in a form with a field called "id".
 */
export function serverTarget(ref: string, view: PageView): string {
  const element = view.element(ref)
  const selector = `aria-ref=${element?.ref ?? ref}`
  return element?.flags.includes('framed') ? `${selector} >> internal:control=enter-frame >> body` : selector
}

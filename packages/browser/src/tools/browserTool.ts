import {
  type ActionClass,
  type ActionDraft,
  ALWAYS_ASK_CLASSES,
  type Target,
  type ToolInput,
} from '@velmora/core/tools'
import type { McpToolMapping } from '@velmora/mcp'
import { labelOf } from '../consequence/fields.ts'
import type { ConsequenceVerdict } from '../consequence/verdict.ts'
import { siteOf } from '../session/addresses.ts'
import { REF_PATTERN, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { AnswerFacts, BrowserSession, PageState } from '../session/BrowserSession.ts'
import { buildResult, type ResultExtras } from './results.ts'

// What the browser's tools are written with.

export interface ToolSetting {
  readonly session: BrowserSession
  readonly outputDir: string
  readonly navigationTimeoutMs: number
  readonly actionTimeoutMs: number
}

/** One tool of the automation server, as agents are offered it. */
export interface BrowserToolSpec {
  readonly name: string
  readonly title: string
  readonly description: string
  readonly inputSchema: Readonly<Record<string, unknown>>
  readonly readOnly: boolean
  readonly idempotent: boolean
  readonly timeoutMs: number
  classify(input: ToolInput, session: BrowserSession): ActionDraft
  toServerArgs(input: ToolInput): ToolInput
  result?(input: ToolInput, facts: AnswerFacts): ResultExtras
}

/** Says both ways what passes between model and server. */
export type BrowserMapping = McpToolMapping &
  Required<Pick<McpToolMapping, 'toServerArgs' | 'fromServerResult'>>

/** Every step takes it, so one task at a time drives the browser. */
export const BROWSER_RESOURCE = 'browser'

export function defineMapping({ session }: ToolSetting, spec: BrowserToolSpec): BrowserMapping {
  const { name, readOnly } = spec
  return {
    mcpName: name,
    name,
    title: spec.title,
    description: spec.description,
    inputSchema: spec.inputSchema,
    category: 'browser',
    background: true,
    readOnly,
    idempotent: spec.idempotent,
    timeoutMs: spec.timeoutMs,
    resources: () => [BROWSER_RESOURCE],
    classify: input => spec.classify(input, session),
    toServerArgs: input => spec.toServerArgs(input),
    fromServerResult: (raw, input) => {
      const facts = session.apply(name, raw, input)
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
  { cls, reason, covers }: ConsequenceVerdict,
  summary: string,
  targets: readonly Target[],
  reversible?: boolean,
): ActionDraft {
  const draft = browserDraft(cls, reason ? `${summary} (${reason})` : summary, targets, reversible)
  return covers === undefined ? draft : { ...draft, covers }
}

export function refField(description?: string) {
  return {
    type: 'string',
    pattern: REF_PATTERN,
    maxLength: 24,
    description: description ?? 'Element ref from the latest browser_snapshot, for example "e12" or "f1e5".',
  }
}

/** Models say more freely what they mean when they have a place for it; nothing reads it. */
export const NOTE = {
  type: 'string',
  maxLength: 300,
  description:
    'Optional note on what you mean to use. Velmora identifies the element from the snapshot, not from this text.',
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
  return page.kind === 'page' ? [{ kind: 'url', value: page.url }] : []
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
export function serverTarget(ref: unknown): string {
  return `aria-ref=${ref}`
}

export function masked(value: string): string {
  return `•••••• (${[...value].length} characters, hidden)`
}

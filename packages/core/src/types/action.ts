/** What kind of thing a tool call does; the permission policy decides by it. */
export const ACTION_CLASSES = [
  'observe',
  'navigate',
  'input',
  'write_local',
  'delete',
  'execute',
  'communicate',
  'publish',
  'purchase',
  'install',
  'security',
  'credential',
  'system',
] as const
export type ActionClass = (typeof ACTION_CLASSES)[number]

/** A call of one of these is always consequential, and the policy asks before it. */
export const ALWAYS_ASK_CLASSES: readonly ActionClass[] = [
  'delete',
  'communicate',
  'publish',
  'purchase',
  'install',
  'security',
  'credential',
  'system',
]

/** No stored rule may allow one of these in advance. */
export const NEVER_PREAUTHORISED_CLASSES: readonly ActionClass[] = [
  'purchase',
  'install',
  'security',
  'credential',
  'system',
]

export type TargetKind = 'app' | 'path' | 'url' | 'domain' | 'command' | 'text'

/** What an action touches. */
export interface Target {
  readonly kind: TargetKind
  readonly value: string
}

/** Why somebody should look at an action before it is done. */
export interface AskedFor {
  /** In a few words: "sends or submits something". */
  readonly words: string
  /** They are a clause, and say what the class doesn't: "it may send something". */
  readonly isClause?: true
}

/** What of the user's an action would tell somebody. */
export interface Leaving {
  /** The file that it was read from, or in words what else it came from. */
  readonly from: string
  /** The site or service that gets it. */
  readonly to: string
  /** Numbers of bank cards or accounts go along, or stand there as well and need an answer of their own. */
  readonly money?: 'goes' | 'stays'
  /** The user has let it go that way. */
  readonly isAgreed?: true
  /** They have turned that down, and said nothing since. */
  readonly isRefused?: true
}

/** The summary and the reason of an action, as the tools give them. */
export function summaryWith(
  summary: string,
  because: AskedFor | undefined,
): Pick<ActionDraft, 'summary' | 'because'> {
  return because ? { summary: summary + endingOf(because), because } : { summary }
}

/** Where the reason is told apart from the summary. */
export function summaryAlone({ summary, because }: Pick<ActionDraft, 'summary' | 'because'>): string {
  const ending = because ? endingOf(because) : ''
  return ending && summary.endsWith(ending) ? summary.slice(0, -ending.length) : summary
}

function endingOf({ words }: AskedFor): string {
  return ` (${words})`
}

/** A tool's own classification of one call. */
export interface ActionDraft {
  readonly class: ActionClass
  readonly summary: string
  /** Heads a question in place of the summary, where that says once more what stands below. */
  readonly heading?: string
  /** What speaks for asking first. The summary ends with it, which `summaryWith` sees to. */
  readonly because?: AskedFor
  /** The user's answer holds for all that goes that way in this conversation. */
  readonly leaves?: Leaving
  readonly targets: readonly Target[]
  readonly consequential: boolean
  readonly reversible: boolean
  readonly needsForeground: boolean
  /** It only reads what the task may read anyway, so unlike others of its class it runs without a question. */
  readonly onlyLooks?: boolean
  /** It does no more than create a plain text, in this folder. */
  readonly createsIn?: string
  /**
   * Sentences by which the user can allow this in every run of a schedule. The first says no more than what is done
   * here, the others cover it as well. Without any, each run asks.
   */
  readonly inEachRun?: readonly [string, ...string[]]
  /** What such an answer would hold for. Without it nothing can tell, so each run asks. */
  readonly lasting?: Lasting
}

/** An answer holds for the files as they were when it was given. */
export interface Lasting {
  /** The action may run something that can't be told from files, so each run asks. */
  readonly isUnclear?: true
  /** Another one once anything has changed that the action leads to. Absent where it leads to nothing. */
  readonly version?: string
  /** The versions of single files, by which the user can be told what has changed. */
  readonly files?: Readonly<Record<string, string>>
  /** It runs a program from files, or writes what could be one: runs that may do both could do anything. */
  readonly program?: 'runs' | 'writes'
  /** The folders where it runs something that could follow any text, or the one where it writes a text. */
  readonly texts?: readonly string[]
  /** What agents had written by then where it may look, with the times. */
  readonly written?: Readonly<Record<string, string>>
  /** The file of the program that it starts by a bare name. */
  readonly starts?: string
}

/** The classified form of one tool call; `digest` binds an approval to exactly this action. */
export interface Action extends ActionDraft {
  readonly tool: string
  readonly payloadDigest: string
  readonly digest: string
}

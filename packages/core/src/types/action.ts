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

/** A tool's own classification of one call. */
export interface ActionDraft {
  readonly class: ActionClass
  readonly summary: string
  readonly targets: readonly Target[]
  readonly consequential: boolean
  readonly reversible: boolean
  readonly needsForeground: boolean
  /** It only reads what the task may read anyway, so unlike others of its class it runs without a question. */
  readonly onlyLooks?: boolean
  /**
   * Sentences by which the user can allow this in every run of a schedule. The first says no more than what is done
   * here, the others cover it as well. Without any, each run asks.
   */
  readonly inEachRun?: readonly [string, ...string[]]
}

/** The classified form of one tool call; `digest` binds an approval to exactly this action. */
export interface Action extends ActionDraft {
  readonly tool: string
  readonly payloadDigest: string
  readonly digest: string
}

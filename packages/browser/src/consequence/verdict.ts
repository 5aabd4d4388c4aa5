import type { ActionClass, AskedFor, Leaving } from '@velmora/core/tools'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import type { Matcher } from './phrases.ts'

/** What a step in the browser is likely to cause. */
export interface ConsequenceVerdict {
  readonly cls: ActionClass
  /** Why: one of `DEEDS`, or a clause such as "it may send something"; empty for what is harmless. */
  readonly reason: string
  /** It may as well have no consequence: only trying it shows. */
  readonly isOpen?: true
  /** The user has agreed to it with the step before. */
  readonly isAgreed?: true
  /** It tells somebody what stands in a file of the user's. */
  readonly leaves?: Leaving
  /** It can be tried also where a page saves in the browser: nearly always, it leaves all as it is. */
  readonly mayStay?: true
  /** Its page has asked already, so that whatever goes out for it may be what it asked about. */
  readonly isLastWord?: true
}

/** What the words of an element or an address can announce. */
export type ConsequenceClass = (typeof ANNOUNCED)[number]
const ANNOUNCED = ['security', 'purchase', 'delete', 'publish', 'communicate'] as const

export const REASONS = {
  security: 'changes account security',
  purchase: 'spends money or commits to a purchase',
  delete: 'deletes or cancels something',
  publish: 'publishes something',
  communicate: 'sends or submits something',
  credential: 'enters a password, code or card detail',
  checkout: 'continues a checkout or payment',
  upload: 'sends local files to the site',
  unsure: 'it may save, send or change something',
  left: 'it may save what was entered before that',
  lost: 'it may delete something that is kept only in this browser',
  unknown: 'the element is not in the latest page snapshot',
  unlabelled: 'the element has no label, so its effect is unknown',
} as const

export const HARMLESS: ConsequenceVerdict = { cls: 'input', reason: '' }
export const AGREED: ConsequenceVerdict = { ...HARMLESS, isAgreed: true }
export const UNKNOWN: ConsequenceVerdict = { cls: 'communicate', reason: REASONS.unknown }
export const UNLABELLED: ConsequenceVerdict = {
  cls: 'communicate',
  reason: REASONS.unlabelled,
  isOpen: true,
}
export const UNSURE: ConsequenceVerdict = { cls: 'communicate', reason: REASONS.unsure }
export const OPEN: ConsequenceVerdict = { ...UNSURE, isOpen: true }

export const ENTERS_SECRET: ConsequenceVerdict = { cls: 'credential', reason: REASONS.credential }

/** Reasons that say what the step does, as its class does. */
const DEEDS: readonly string[] = [
  REASONS.security,
  REASONS.purchase,
  REASONS.delete,
  REASONS.publish,
  REASONS.communicate,
  REASONS.credential,
  REASONS.checkout,
  REASONS.upload,
]

export function askedFor({ reason }: ConsequenceVerdict): AskedFor | undefined {
  if (!reason) return undefined
  return { words: reason, ...(!DEEDS.includes(reason) && { isClause: true }) }
}

/** The verdict on an element, which counts only for one that the latest snapshot shows. */
export function unknownOr(
  element: SnapshotElement | undefined,
  verdict: ConsequenceVerdict,
): ConsequenceVerdict {
  return element ? verdict : UNKNOWN
}

/** From the mildest to the gravest. */
const SEVERITY: readonly ActionClass[] = [
  'observe',
  'navigate',
  'input',
  'write_local',
  'communicate',
  'publish',
  'delete',
  'execute',
  'purchase',
  'install',
  'system',
  'security',
  'credential',
]

/** The gravest, or the first of several that are equally grave. What is known counts more than what is open. */
export function mostSevere(verdicts: readonly ConsequenceVerdict[]): ConsequenceVerdict {
  const weightOf = (each: ConsequenceVerdict) =>
    SEVERITY.indexOf(each.cls) - (each.isOpen ? 0.5 : 0) - (isAmbiguous(each) ? 0.25 : 0)
  return verdicts.reduce((worst, each) => (weightOf(each) > weightOf(worst) ? each : worst), HARMLESS)
}

export function verdictOf(cls: ConsequenceClass, isPlain = true): ConsequenceVerdict {
  return { cls, reason: (isPlain ? undefined : AMBIGUOUS[cls]) ?? REASONS[cls] }
}

/** What a verdict says of its class, without what else speaks for it. */
export function ofClass({ cls, reason }: ConsequenceVerdict): ConsequenceVerdict | undefined {
  if (!isAnnounced(cls)) return undefined
  return isAmbiguous({ cls, reason }) ? { cls, reason } : verdictOf(cls)
}

/** Whether the class goes by a word that may mean something else. */
export function isAmbiguous({ cls, reason }: ConsequenceVerdict): boolean {
  return isAnnounced(cls) && reason === AMBIGUOUS[cls]
}

export function isAnnounced(cls: ActionClass): cls is ConsequenceClass {
  return ANNOUNCED.some(each => each === cls)
}

/** What announces each class, and perhaps which of that means nothing else: "Post" publishes, or books. */
export type ClassTable = readonly (readonly [ConsequenceClass, Matcher, isPlain?: Matcher])[]

/** What the first table entry that fits a text announces. */
export function firstIn(table: ClassTable, text: string): readonly ConsequenceVerdict[] {
  const found = table.find(([, matches]) => matches(text))
  if (!found) return []
  const [cls, , isPlain = () => true] = found
  return [verdictOf(cls, isPlain(text))]
}

/** For words that also mean something else. What is sent or submitted is so in any meaning, and so is what is discarded. */
const AMBIGUOUS: Partial<Record<ConsequenceClass, string>> = {
  security: 'it may change account security, or something else',
  purchase: 'it may spend money, or save, send or change something',
  publish: 'it may publish, save or send something',
}

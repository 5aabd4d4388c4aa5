import type { ActionClass, OpenedTarget, TargetKind } from '@velmora/core/types'
import type { ApprovalView } from '../../src/shared/bridge/index.ts'

export interface AskedBecause {
  /** Why Velmora asks, in a sentence. */
  readonly reason: string
  /** What has to stay in sight until the user has decided. */
  readonly warnings: readonly string[]
}

/** What speaks for asking, and against approving without a second look. */
export function askedBecause(approval: ApprovalView): AskedBecause {
  const { action, notes, opens, cause } = approval
  const isSaid = !opens && cause?.kind === 'class'
  return {
    reason: plainReason(approval),
    warnings: [
      // Beside what an approval opens, there is no room for its reason.
      // It may also begin with the name of a file, which keeps its letters.
      ...(action.leaves && action.because && !isSaid
        ? [`${action.because.words.replace(/^your /, 'Your ')}.`]
        : []),
      ...notes.map(note => note.replace(/^Note: (.)/, (_, first: string) => first.toUpperCase())),
      ...(action.reversible ? [] : ['It may not be possible to undo this.']),
      ...(action.needsForeground ? ['It takes the mouse and keyboard while it runs.'] : []),
    ],
  }
}

const CLASS_REASONS: Readonly<Record<ActionClass, string>> = {
  observe: 'Velmora asks before it looks at this.',
  navigate: 'Velmora asks before it opens a page.',
  input: 'Velmora asks before it types or clicks.',
  write_local: 'Velmora asks before it saves this file.',
  delete: 'Velmora always asks before it deletes.',
  execute: 'Velmora asks before it runs a program.',
  communicate: 'Velmora always asks before something that may reach others.',
  publish: 'Velmora always asks before it publishes.',
  purchase: 'Velmora always asks before it buys or moves money.',
  install: 'Velmora always asks before it installs.',
  security: 'Velmora always asks before it changes security settings.',
  credential: 'Velmora always asks before it uses a password or key.',
  system: 'Velmora always asks before it changes the system.',
}

/** The policy's usual reasons in plain words; any other, such as the user's own rule, as it was recorded. */
function plainReason({ cause, reason, action, grantTargets }: ApprovalView): string {
  switch (cause?.kind) {
    case 'class':
      // Where nobody can tell what a step does, its class says too much.
      return action.because?.isClause
        ? `Velmora asks because ${action.because.words}.`
        : CLASS_REASONS[action.class]
    case 'outside_grants': {
      // Such an answer opens nothing.
      if (grantTargets.length === 0) return CLASS_REASONS[action.class]
      return `Velmora asks before it first uses ${nounOf(grantTargets)}.`
    }
    default:
      return reason
  }
}

const NOUNS: Readonly<Record<TargetKind, string>> = {
  app: 'program',
  path: 'file or folder',
  url: 'site',
  domain: 'site',
  command: 'program',
  text: 'text',
}

/** "this site", or "all of this" where several things are meant. */
function nounOf(targets: readonly OpenedTarget[]): string {
  const [first] = targets
  return first && targets.length === 1 ? `this ${first.is ?? NOUNS[first.kind]}` : 'all of this'
}

import { REDACTED } from '@velmora/ground'
import type { ForeseeContext } from './contract.ts'

/** Whether a text has the mark of a secret that the agent couldn't see: whoever writes it would lose the secret. */
export function holdsHidden(text: string, { hiddenBefore }: Pick<ForeseeContext, 'hiddenBefore'>): boolean {
  return text.includes(REDACTED) && hiddenBefore?.().hasLine(REDACTED) === true
}

import { systemPath } from '@velmora/ground'
import {
  type ActionDraft,
  ALWAYS_ASK_CLASSES,
  type AskedFor,
  type Leaving,
  summaryAlone,
  summaryWith,
} from '../types/action.ts'

/** An action that sends something. If that holds text of the user's, it says what goes to whom, and asks. */
export function asksBefore(draft: ActionDraft, leaves: Leaving | undefined): ActionDraft {
  if (!leaves || leaves.isAgreed) return draft
  return {
    ...draft,
    ...summaryWith(summaryAlone(draft), whyAsked(leaves)),
    leaves,
    class: ALWAYS_ASK_CLASSES.includes(draft.class) ? draft.class : 'communicate',
    consequential: true,
    reversible: false,
  }
}

/** "contacts.csv goes to prices.example" */
export function whyAsked({ from, to }: Leaving): AskedFor {
  const { basename, isAbsolute } = systemPath()
  return { words: `${isAbsolute(from) ? basename(from) : from} goes to ${to}`, isClause: true }
}

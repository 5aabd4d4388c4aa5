import {
  type ActionDraft,
  ALWAYS_ASK_CLASSES,
  type AskedFor,
  summaryAlone,
  summaryWith,
} from '../types/action.ts'
import type { Carried } from './ReadTexts.ts'

/** An action that opens an address. It sends something, and says what, if the address carries text of the user's. */
export function asksBefore(draft: ActionDraft, carried: Carried | undefined): ActionDraft {
  if (!carried) return draft
  return {
    ...draft,
    ...summaryWith(summaryAlone(draft), whyAsked(carried)),
    class: ALWAYS_ASK_CLASSES.includes(draft.class) ? draft.class : 'communicate',
    consequential: true,
    reversible: false,
  }
}

export function whyAsked({ from, typed }: Carried): AskedFor {
  return { words: `the address holds ${typed ? 'what was typed' : 'text'} from ${from}`, isClause: true }
}

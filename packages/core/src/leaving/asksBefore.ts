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
export function whyAsked({ from, to, money }: Leaving): AskedFor {
  const along = money === 'goes' ? ', with the number of a bank card or account' : ''
  return { words: `${nameOf(from)} goes to ${to}${along}`, isClause: true }
}

/** What a "yes" to these covers, in a sentence for each. */
export function whatItLetsGo(leaving: readonly Leaving[]): readonly string[] {
  const isOnePlace = new Set(leaving.map(({ to }) => to)).size === 1
  const sentences = leaving.map(({ from, to, money }) => {
    const where = isOnePlace ? 'there' : `to ${to}`
    const but = money === 'stays' ? ', except numbers of bank cards and accounts' : ''
    return `This lets all of ${nameOf(from)} go ${where}, in this conversation${but}.`
  })
  return [...new Set(sentences)]
}

function nameOf(from: string): string {
  const { basename, isAbsolute } = systemPath()
  return isAbsolute(from) ? basename(from) : from
}

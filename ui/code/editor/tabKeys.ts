import { acceptCompletion, moveCompletionSelection } from '@codemirror/autocomplete'
import { indentWithTab } from '@codemirror/commands'
import type { Command, KeyBinding } from '@codemirror/view'
import { acceptGhostText } from './ghostText.ts'

const chooseFirst = moveCompletionSelection(true)

const acceptFirst: Command = view => chooseFirst(view) && acceptCompletion(view)

/** What Tab does while no word of a list is chosen, and no snippet has a further field: the first that can be done. */
export const tabKeys: readonly KeyBinding[] = [
  { key: 'Tab', run: acceptGhostText },
  { key: 'Tab', run: acceptFirst },
  indentWithTab,
]

import {
  acceptCompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete'
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands'
import {
  bracketMatching,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
} from '@codemirror/language'
import { highlightSelectionMatches, search, searchKeymap } from '@codemirror/search'
import {
  Compartment,
  EditorState,
  type Extension,
  Prec,
  type StateEffect,
  type Text,
} from '@codemirror/state'
import {
  crosshairCursor,
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  keymap,
  lineNumbers,
  rectangularSelection,
  type ViewUpdate,
} from '@codemirror/view'
import { nameOf } from '../files/paths.ts'
import { EDITOR_HIGHLIGHT, EDITOR_THEME } from './editorTheme.ts'
import { clearGhostText, ghostTextField } from './ghostText.ts'
import { goToLine } from './goToLine.ts'
import { grammarInTime } from './grammarInTime.ts'
import { type Indentation, indentationIn, usualIndentation } from './indentation.ts'
import { indentBetween } from './indentBetween.ts'
import { indentText } from './indentText.ts'
import { type Complete, inlineCompletion } from './inlineCompletion.ts'
import { languageFor } from './languageFor.ts'
import { mixedTabs } from './mixedTabs.ts'
import { newLine } from './newLine.ts'
import { type MayFind, patientSearch } from './patientSearch.ts'
import { quotesWithin } from './quotesWithin.ts'
import { reviewSlot } from './review.ts'
import { tabKeys } from './tabKeys.ts'
import { typedTags } from './typedTags.ts'
import { wordList } from './wordList.ts'

export interface EditorCallbacks {
  readonly onUpdate: (update: ViewUpdate) => void
  readonly onSave: () => void
  readonly onInlineEdit: () => void
  readonly onAddToChat: () => void
  readonly complete: Complete
  readonly completionOn: () => boolean
  readonly mayFind: MayFind
}

/** What depends on the file's name. */
const pathSlot = new Compartment()

const indentationSlot = new Compartment()

/** The editor's state for one file. */
export function createEditorState(text: Text, path: string, callbacks: EditorCallbacks): EditorState {
  const name = nameOf(path)
  return EditorState.create({
    doc: text,
    extensions: [
      // A carriage return without a line feed belongs to its line; what is pasted comes as the system writes it.
      EditorState.lineSeparator.of('\n'),
      EditorView.clipboardInputFilter.of(pasted => pasted.replace(/\r\n?/g, '\n')),
      lineNumbers(),
      highlightActiveLineGutter(),
      foldGutter({ markerDOM: foldMarker }),
      history(),
      drawSelection(),
      dropCursor(),
      EditorState.allowMultipleSelections.of(true),
      indentOnInput(),
      indentationSlot.of(by(indentationIn(text, name) ?? usualIndentation(name))),
      indentText,
      indentBetween,
      syntaxHighlighting(EDITOR_HIGHLIGHT),
      bracketMatching(),
      grammarInTime,
      closeBrackets(),
      typedTags,
      quotesWithin,
      // Before the pop-up, whose Escape would otherwise leave the ghost text standing.
      ownKeys(callbacks),
      wordList,
      rectangularSelection(),
      crosshairCursor(),
      highlightActiveLine(),
      highlightSelectionMatches(),
      search(),
      patientSearch(callbacks.mayFind),
      ghostTextField,
      inlineCompletion(callbacks.complete, callbacks.completionOn),
      keymap.of([
        { key: 'Mod-Alt-g', run: goToLine },
        { key: 'Ctrl-g', run: goToLine },
        ...closeBracketsKeymap,
        { key: 'Enter', run: newLine },
        ...defaultKeymap,
        ...searchKeymap,
        ...historyKeymap,
        ...foldKeymap,
        ...completionKeymap,
        ...tabKeys,
      ]),
      pathSlot.of(forPath(path)),
      EDITOR_THEME,
      EditorView.updateListener.of(callbacks.onUpdate),
      reviewSlot.of([]),
    ],
  })
}

export const setPath = (path: string): StateEffect<unknown> => pathSlot.reconfigure(forPath(path))

export const setIndentation = (indentation: Indentation): StateEffect<unknown> =>
  indentationSlot.reconfigure(by(indentation))

function by({ unit, tabSize, isMixed }: Indentation): Extension {
  return [indentUnit.of(unit), EditorState.tabSize.of(tabSize), isMixed ? mixedTabs : []]
}

function forPath(path: string): Extension {
  return [
    languageFor(nameOf(path)).support?.() ?? [],
    EditorView.contentAttributes.of({ 'aria-label': path, tabindex: '0' }),
  ]
}

function ownKeys({ onSave, onInlineEdit, onAddToChat }: EditorCallbacks): Extension {
  const always = (run: () => void) => () => {
    run()
    return true
  }
  return Prec.highest(
    keymap.of([
      { key: 'Tab', run: acceptCompletion },
      { key: 'Escape', run: clearGhostText },
      { key: 'Mod-s', run: always(onSave) },
      { key: 'Mod-k', run: always(onInlineEdit) },
      { key: 'Mod-l', run: always(onAddToChat) },
    ]),
  )
}

function foldMarker(open: boolean): HTMLElement {
  const marker = document.createElement('span')
  marker.className = open ? 'cm-fold-open' : 'cm-fold-closed'
  return marker
}

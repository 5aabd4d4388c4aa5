import { advised, failure, recordSchema, type ToolInput } from '@velmora/core/tools'
import { textIn, textsIn } from '@velmora/ground'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { classifyDrop } from '../consequence/classifyDrop.ts'
import { classifyKey, dependsOnFocus } from '../consequence/classifyKey.ts'
import { isTicked } from '../consequence/fields.ts'
import { AGREED, HARMLESS, unknownOr } from '../consequence/verdict.ts'
import { actionsInMiddle, isClickedAtText, isNamedRow } from '../session/actionsInMiddle.ts'
import { isPressedByCells } from '../session/cells.ts'
import type { PageView } from '../session/PageReading.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { clickScript, dragScript, hoverScript, keyScript } from './actScripts.ts'
import {
  type ActingTool,
  describeElement,
  elementTarget,
  NOTE,
  pageTargets,
  refField,
  refsIn,
  serverTarget,
  type ToolSetting,
  textTarget,
  where,
} from './browserTool.ts'
import { tickScript } from './tickScript.ts'
import { unlessCovered } from './unlessCovered.ts'

export function click({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_click',
    title: 'Click',
    description:
      "Click an element on the current page by its ref from the latest browser_snapshot. Clicks that send, submit, buy, book, delete, publish or change security settings wait for the user's approval, and so do clicks on refs that are not in the latest snapshot. Where only the click itself can show what a button does, the user is asked once the page wants to send something.",
    inputSchema: recordSchema(['ref'], {
      ref: refField(),
      element: NOTE,
      doubleClick: { type: 'boolean', description: 'Double-click instead of a single click.' },
      button: { enum: ['left', 'right', 'middle'], description: 'Mouse button; left by default.' },
      modifiers: {
        type: 'array',
        items: { enum: ['Alt', 'Control', 'ControlOrMeta', 'Meta', 'Shift'] },
        maxItems: 5,
        uniqueItems: true,
      },
    }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    judge: (input, view) => {
      const element = view.element(textIn(input, 'ref'))
      return element && view.isAskedAgain(element) ? AGREED : classifyActivation(element, view.page())
    },
    describe: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const element = view.element(ref)
      const [hit, ...more] = element ? actionsInMiddle(element) : []
      const only = more.length === 0 ? hit : undefined
      const inside = only ? `${describeElement(only, only.ref)} in ` : ''
      const buttons: Readonly<Record<string, string>> = { right: 'Right-click', middle: 'Middle-click' }
      const verb = input.doubleClick === true ? 'Double-click' : (buttons[textIn(input, 'button')] ?? 'Click')
      return {
        summary: `${verb} ${inside}${describeElement(element, ref)} ${where(page)}`,
        targets: [
          ...pageTargets(page),
          elementTarget(element, ref),
          ...(only ? [elementTarget(only, only.ref)] : []),
        ],
      }
    },
    refs: refsIn('ref'),
    toServerArgs: clickArgs,
    act: async (input, { view, act }) => {
      const box = view.element(textIn(input, 'ref'))
      if (box && isPressedByCells(box)) return failure(PRESS_A_CELL)
      const { target, doubleClick, ...wish } = clickArgs(input, view)
      const isPlain = doubleClick === undefined && Object.keys(wish).length === 0
      if (box && isTicked(box) && isPlain) {
        const isWanted = box.role === 'radio' || !box.flags.includes('checked')
        return act(unlessCovered(box, String(target), tickScript(box.ref, isWanted)))
      }
      const isDouble = doubleClick === true
      const timeout = box?.flags.includes('disabled') ? GREYED_OUT_MS : actionTimeoutMs
      const isAtText = box !== undefined && isClickedAtText(box)
      const script = clickScript({ target: String(target), isDouble, isAtText, wish: { ...wish, timeout } })
      return act(unlessCovered(box, String(target), script))
    },
  }
}

/** Some buttons are greyed out only for a moment. */
const GREYED_OUT_MS = 700

const PRESS_A_CELL = advised(
  'The cells of this row are pressed one by one, so nothing was clicked.',
  'Take a new snapshot, and click the cell that you mean by its own ref.',
)

function clickArgs(input: ToolInput, view: PageView): ToolInput {
  const modifiers = textsIn(input, 'modifiers')
  return {
    target: serverTarget(textIn(input, 'ref'), view),
    ...(input.doubleClick === true && { doubleClick: true }),
    ...(input.button !== undefined && { button: input.button }),
    ...(modifiers.length > 0 && { modifiers }),
  }
}

export function hover({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_hover',
    title: 'Hover',
    description: 'Move the mouse pointer over an element by ref, for example to open a menu.',
    inputSchema: recordSchema(['ref'], { ref: refField(), element: NOTE }),
    readOnly: false,
    idempotent: true,
    timeoutMs: actionTimeoutMs + 15_000,
    judge: (input, view) => unknownOr(view.element(textIn(input, 'ref')), HARMLESS),
    describe: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const element = view.element(ref)
      const summary = `Hover over ${describeElement(element, ref)} ${where(page)}`
      return { summary, targets: [...pageTargets(page), elementTarget(element, ref)], reversible: true }
    },
    refs: refsIn('ref'),
    toServerArgs: (input, view) => ({ target: serverTarget(textIn(input, 'ref'), view) }),
    act: (input, { view, act }) => {
      const ref = textIn(input, 'ref')
      const element = view.element(ref)
      const { flags = [] } = element ?? {}
      const moved = flags.includes('rows-after') ? 'start' : flags.includes('rows-before') ? 'end' : null
      const isAtText = element !== undefined && isNamedRow(element)
      const target = serverTarget(ref, view)
      return act(hoverScript({ target, timeout: actionTimeoutMs, isAtText, moved }))
    },
  }
}

export function drag({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_drag',
    title: 'Drag and drop',
    description:
      'Drag one element onto another, both by ref from the latest snapshot. Dropping something where it is deleted or sent waits for approval, and so does whatever else the page wants to send for it.',
    inputSchema: recordSchema(['startRef', 'endRef'], { startRef: refField(), endRef: refField() }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    judge: (input, view) =>
      classifyDrop(view.element(textIn(input, 'startRef')), view.element(textIn(input, 'endRef'))),
    describe: (input, view) => {
      const page = view.page()
      const [from, to] = [textIn(input, 'startRef'), textIn(input, 'endRef')]
      const [start, end] = [view.element(from), view.element(to)]
      const summary = `Drag ${describeElement(start, from)} onto ${describeElement(end, to)} ${where(page)}`
      const targets = [...pageTargets(page), elementTarget(start, from), elementTarget(end, to)]
      return { summary, targets }
    },
    // The question tells of what is dragged.
    refs: refsIn('endRef', 'startRef'),
    toServerArgs: ends,
    act: (input, { view, act }) => act(dragScript(ends(input, view))),
  }
}

function ends(input: ToolInput, view: PageView) {
  return {
    startTarget: serverTarget(textIn(input, 'startRef'), view),
    endTarget: serverTarget(textIn(input, 'endRef'), view),
  }
}

export function pressKey({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_press_key',
    title: 'Press a key',
    description:
      'Press a key or key combination on the focused element, for example "ArrowDown", "Escape", "Tab" or "Control+a". Delete and Backspace outside a text wait for approval, and so does whatever the page wants to send for Enter or a shortcut. Type text with browser_type.',
    inputSchema: recordSchema(['key'], { key: { type: 'string', minLength: 1, maxLength: 40 } }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    judge: (input, view) => {
      if (isInVain(input, view)) return HARMLESS
      const [key, focused] = [textIn(input, 'key'), focusFor(input, view)]
      const isPressed = key === 'Enter' && focused !== undefined && isAction(focused)
      return isPressed && view.isAskedAgain(focused) ? AGREED : classifyKey(key, focused, view.page())
    },
    describe: (input, view, verdict) => {
      const page = view.page()
      const key = textIn(input, 'key')
      const focused = focusFor(input, view)
      const shown = JSON.stringify(verdict.cls === 'credential' ? '•' : key)
      const place = focused ? `on ${describeElement(focused, focused.ref)} ` : ''
      return {
        summary: `Press ${shown} ${place}${where(page)}`,
        targets: [
          ...pageTargets(page),
          ...(focused ? [elementTarget(focused, focused.ref)] : []),
          textTarget(`key ${shown}`),
        ],
      }
    },
    usesFocus: (input, view) => dependsOnFocus(textIn(input, 'key'), view.page()),
    toServerArgs: ({ key }) => ({ key }),
    act: async (input, { view, act }) =>
      isInVain(input, view) ? failure(ENTRY_TAKEN) : await act(keyScript(textIn(input, 'key'))),
  }
}

/** Whether "Enter" is meant for a field that is gone with its entry. It would press whatever has the focus since. */
function isInVain(input: ToolInput, view: PageView): boolean {
  return textIn(input, 'key') === 'Enter' && view.hasTakenEntry()
}

const ENTRY_TAKEN = advised(
  'The page has taken the entry already and closed its field, so Enter was not pressed.',
  'Take a new snapshot to see how things are.',
)

/** Where the key goes, if that matters. */
function focusFor(input: ToolInput, view: PageView): SnapshotElement | undefined {
  return dependsOnFocus(textIn(input, 'key'), view.page()) ? view.focused() : undefined
}

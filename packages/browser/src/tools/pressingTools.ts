import { advised, failure, recordSchema, type ToolInput } from '@velmora/core/tools'
import { textIn, textsIn } from '@velmora/ground'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { classifyDrop } from '../consequence/classifyDrop.ts'
import { classifyKey, dependsOnFocus } from '../consequence/classifyKey.ts'
import { isTicked } from '../consequence/fields.ts'
import { type ConsequenceVerdict, HARMLESS, unknownOr, verdictOf } from '../consequence/verdict.ts'
import type { PageView } from '../session/PageReading.ts'
import { isPressedByCells } from '../session/rows.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { actionsInMiddle } from '../session/surroundings.ts'
import {
  type BrowserToolSpec,
  describeElement,
  elementTarget,
  judgedDraft,
  NOTE,
  pageTargets,
  refField,
  refsIn,
  serverTarget,
  type ToolSetting,
  textTarget,
  where,
} from './browserTool.ts'
import { dragScript } from './dragScript.ts'
import { tickScript } from './tickScript.ts'

export function click({ actionTimeoutMs }: ToolSetting): BrowserToolSpec {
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
    classify: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const element = view.element(ref)
      const verdict = judgeClick(ref, view)
      const [hit, ...more] = element ? actionsInMiddle(element) : []
      const only = more.length === 0 ? hit : undefined
      const inside = only ? `${describeElement(only, only.ref)} in ` : ''
      const buttons: Readonly<Record<string, string>> = { right: 'Right-click', middle: 'Middle-click' }
      const verb = input.doubleClick === true ? 'Double-click' : (buttons[textIn(input, 'button')] ?? 'Click')
      return judgedDraft(verdict, `${verb} ${inside}${describeElement(element, ref)} ${where(page)}`, [
        ...pageTargets(page),
        elementTarget(element, ref),
        ...(only ? [elementTarget(only, only.ref)] : []),
      ])
    },
    refs: refsIn('ref'),
    tries: (input, view) => {
      if (!judgeClick(textIn(input, 'ref'), view).isOpen) return undefined
      const { target, doubleClick, ...wish } = clickArgs(input, view)
      return {
        target: String(target),
        isDouble: doubleClick === true,
        wish: { ...wish, timeout: actionTimeoutMs },
      }
    },
    toServerArgs: clickArgs,
    run: async (input, { view, call, resultOf }) => {
      const box = view.element(textIn(input, 'ref'))
      if (box && isPressedByCells(box)) return failure(PRESS_A_CELL)
      const args = clickArgs(input, view)
      const isPlain = Object.keys(args).length === 1
      if (!box || !isTicked(box) || !isPlain) return resultOf(await call('browser_click', args))
      const isWanted = box.role === 'radio' || !box.flags.includes('checked')
      return resultOf(await call(RUN_SCRIPT, { code: tickScript(box.ref, isWanted, true) }))
    },
  }
}

/** What a click causes as far as is known. Where only a trial can tell, it is harmless until the page wants to send something. */
function judgeClick(ref: string, view: PageView): ConsequenceVerdict {
  const element = view.element(ref)
  const verdict = classifyActivation(element, view.page())
  if (!verdict.isOpen || !element || isPressedByCells(element)) return verdict
  return view.isSending(ref) ? verdictOf('communicate') : { ...HARMLESS, isOpen: true }
}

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

export function hover({ actionTimeoutMs }: ToolSetting): BrowserToolSpec {
  return {
    name: 'browser_hover',
    title: 'Hover',
    description: 'Move the mouse pointer over an element by ref, for example to open a menu.',
    inputSchema: recordSchema(['ref'], { ref: refField(), element: NOTE }),
    readOnly: false,
    idempotent: true,
    timeoutMs: actionTimeoutMs + 15_000,
    classify: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const element = view.element(ref)
      const verdict = unknownOr(element, HARMLESS)
      const summary = `Hover over ${describeElement(element, ref)} ${where(page)}`
      return judgedDraft(verdict, summary, [...pageTargets(page), elementTarget(element, ref)], true)
    },
    refs: refsIn('ref'),
    toServerArgs: (input, view) => ({ target: serverTarget(textIn(input, 'ref'), view) }),
  }
}

export function drag({ actionTimeoutMs }: ToolSetting): BrowserToolSpec {
  return {
    name: 'browser_drag',
    title: 'Drag and drop',
    description:
      'Drag one element onto another, both by ref from the latest snapshot. What is dropped can be moved, sent or deleted, so it waits for approval.',
    inputSchema: recordSchema(['startRef', 'endRef'], { startRef: refField(), endRef: refField() }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    classify: (input, view) => {
      const page = view.page()
      const [from, to] = [textIn(input, 'startRef'), textIn(input, 'endRef')]
      const [start, end] = [view.element(from), view.element(to)]
      const verdict = classifyDrop(start, end)
      const summary = `Drag ${describeElement(start, from)} onto ${describeElement(end, to)} ${where(page)}`
      return judgedDraft(verdict, summary, [
        ...pageTargets(page),
        elementTarget(start, from),
        elementTarget(end, to),
      ])
    },
    // The question tells of what is dragged.
    refs: refsIn('endRef', 'startRef'),
    toServerArgs: ends,
    run: async (input, { view, call, resultOf }) =>
      resultOf(await call(RUN_SCRIPT, { code: dragScript(ends(input, view)) })),
  }
}

function ends(input: ToolInput, view: PageView) {
  return {
    startTarget: serverTarget(textIn(input, 'startRef'), view),
    endTarget: serverTarget(textIn(input, 'endRef'), view),
  }
}

export function pressKey({ actionTimeoutMs }: ToolSetting): BrowserToolSpec {
  return {
    name: 'browser_press_key',
    title: 'Press a key',
    description:
      'Press a key or key combination on the focused element, for example "ArrowDown", "Escape", "Tab" or "Control+a". Navigation keys and the editing shortcuts Control+A/C/X/V/Z/Y run directly. Enter, Space, Delete and any other key can submit a form, press a button or trigger a shortcut on the page, so they wait for approval: type text with browser_type, and prefer browser_click, which Velmora can check against the page.',
    inputSchema: recordSchema(['key'], { key: { type: 'string', minLength: 1, maxLength: 40 } }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    classify: (input, view) => {
      const page = view.page()
      const key = textIn(input, 'key')
      const focused = dependsOnFocus(key) ? view.focused() : undefined
      const verdict = classifyKey(key, focused, page)
      const shown = JSON.stringify(verdict.cls === 'credential' ? '•' : key)
      const place = focused ? `on ${describeElement(focused, focused.ref)} ` : ''
      return judgedDraft(verdict, `Press ${shown} ${place}${where(page)}`, [
        ...pageTargets(page),
        ...(focused ? [elementTarget(focused, focused.ref)] : []),
        textTarget(`key ${shown}`),
      ])
    },
    usesFocus: input => dependsOnFocus(textIn(input, 'key')),
    toServerArgs: ({ key }) => ({ key }),
  }
}

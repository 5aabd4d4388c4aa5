import type { ActionClass } from '@velmora/core/tools'
import { isEditor, isShell, type Receiver, takesText } from './receiver.ts'

/** What keys or text amount to in the window that takes them. */
export interface InputClass {
  readonly class: ActionClass
  readonly consequential: boolean
  /** Why the user is asked; empty when nobody is. */
  readonly reason: string
}

export interface KeyChord extends InputClass {
  /** The chord in words, such as "ctrl+s". */
  readonly label: string
}

const HARMLESS: InputClass = { class: 'input', consequential: false, reason: '' }
const RUNS: InputClass = { class: 'system', consequential: true, reason: 'it can run a command' }
const DELETES: InputClass = { class: 'delete', consequential: true, reason: 'it can delete what is selected' }
const CONFIRMS: InputClass = {
  class: 'communicate',
  consequential: true,
  reason: 'it can send, delete or confirm something',
}

type Rule = readonly [keys: readonly string[], actionClass: ActionClass, consequential: boolean]

/** The first that fits decides: one that asks whatever else the chord holds, the others only by themselves. */
const RULES: readonly Rule[] = [
  [['win'], 'system', true],
  [['ctrl', 'shift', 'esc'], 'system', true],
  [['ctrl', 's'], 'write_local', true],
  [['ctrl', 'p'], 'communicate', true],
  [['alt', 'f4'], 'navigate', false],
  [['ctrl', 'w'], 'navigate', false],
  [['ctrl', 'f4'], 'navigate', false],
  [['alt', 'tab'], 'navigate', false],
]

const MODIFIERS = ['ctrl', 'shift', 'alt']
const MOVING = ['tab', 'esc', 'home', 'end', 'pageup', 'pagedown', 'left', 'right', 'up', 'down']
/** To select all, copy, find, open, and begin something new. */
const HARMLESS_SHORTCUTS = ['a', 'c', 'f', 'o', 'n', 't']

/** What a chord amounts to in the window that takes it. Unless it is known to be harmless there, the user is asked. */
export function classifyKeys(keys: readonly string[], receiver?: Receiver): KeyChord {
  const chord = keys.map(key => key.toLowerCase())
  const label = chord.join('+')
  const rule = RULES.find(
    ([held, , asks]) => held.every(key => chord.includes(key)) && (asks || held.length === chord.length),
  )
  if (rule) return { class: rule[1], consequential: rule[2], reason: '', label }
  return { ...classifyOther(chord, receiver), label }
}

function classifyOther(chord: readonly string[], receiver: Receiver | undefined): InputClass {
  const held = chord.filter(key => MODIFIERS.includes(key))
  const pressed = chord.filter(key => !MODIFIERS.includes(key))
  if (pressed.every(key => MOVING.includes(key))) return HARMLESS
  const isPlain = held.every(key => key === 'shift')
  const isShortcut = held.length === 1 && held[0] === 'ctrl'
  if (receiver && isShell(receiver)) return isShortcut && pressed.every(key => key === 'c') ? HARMLESS : RUNS
  if (isShortcut && pressed.every(key => HARMLESS_SHORTCUTS.includes(key))) return HARMLESS
  if (receiver && takesText(receiver) && (isPlain || isShortcut)) {
    const isSent = pressed.includes('enter') && !(isPlain && isEditor(receiver))
    return isSent ? CONFIRMS : HARMLESS
  }
  return pressed.includes('delete') || pressed.includes('backspace') ? DELETES : CONFIRMS
}

/**
 * What typing a text amounts to. Where it isn't known to be written, each letter can be a shortcut: "#" deletes a mail. A
 * line break is the Enter key, and a tab may lead to a button.
 */
export function classifyTyping(text: string, receiver?: Receiver): InputClass {
  if (receiver && isShell(receiver)) return RUNS
  if (receiver && isEditor(receiver)) return HARMLESS
  return receiver && takesText(receiver) && !/[\r\n\t]/.test(text) ? HARMLESS : CONFIRMS
}

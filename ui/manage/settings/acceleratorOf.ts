/** The part of a key event that says which physical key was pressed, and what was held down with it. */
type KeyPress = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>

const KEY_CODE_NAMES: ReadonlyMap<string, string> = new Map([
  ['Minus', '-'],
  ['Equal', '='],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backquote', '`'],
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ['Space', 'Space'],
  ['Enter', 'Return'],
  ['NumpadEnter', 'Return'],
  ['Escape', 'Escape'],
  ['Tab', 'Tab'],
  ['Backspace', 'Backspace'],
  ['Delete', 'Delete'],
  ['Insert', 'Insert'],
  ['Home', 'Home'],
  ['End', 'End'],
  ['PageUp', 'PageUp'],
  ['PageDown', 'PageDown'],
  ['NumpadAdd', 'numadd'],
  ['NumpadSubtract', 'numsub'],
  ['NumpadMultiply', 'nummult'],
  ['NumpadDivide', 'numdiv'],
  ['NumpadDecimal', 'numdec'],
])

/** The pressed combination as it is stored, "Control+Alt+S"; null for a key that can't end one. */
export function acceleratorOf(press: KeyPress): string | null {
  const key = keyName(press.code)
  if (key === undefined) return null
  return [
    press.ctrlKey && 'Control',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    press.metaKey && 'Super',
    key,
  ]
    .filter(Boolean)
    .join('+')
}

function keyName(code: string): string | undefined {
  const [, letterOrDigit] = /^(?:Key|Digit)([A-Z0-9])$/.exec(code) ?? []
  const [, numpadDigit] = /^Numpad(\d)$/.exec(code) ?? []
  if (letterOrDigit) return letterOrDigit
  if (numpadDigit) return `num${numpadDigit}`
  return /^F([1-9]|1\d|2[0-4])$/.test(code) ? code : KEY_CODE_NAMES.get(code)
}

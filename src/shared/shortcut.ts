/** The rules for the stop shortcut. The settings page applies them before the main process does. */

export const DEFAULT_STOP_SHORTCUT = 'Control+Alt+Escape'

const MODIFIER_LABELS: ReadonlyMap<string, string> = new Map([
  ['command', 'Cmd'],
  ['cmd', 'Cmd'],
  ['control', 'Ctrl'],
  ['ctrl', 'Ctrl'],
  ['commandorcontrol', 'Ctrl'],
  ['cmdorctrl', 'Ctrl'],
  ['alt', 'Alt'],
  ['option', 'Alt'],
  ['altgr', 'AltGr'],
  ['shift', 'Shift'],
  ['super', 'Win'],
  ['meta', 'Win'],
])

const MODIFIERS: ReadonlySet<string> = new Set(MODIFIER_LABELS.keys())

/** Modifiers that normal typing doesn't hold down. */
const STRONG_MODIFIERS: ReadonlySet<string> = new Set([...MODIFIERS].filter(word => word !== 'shift'))

const KEY_LABELS: ReadonlyMap<string, string> = new Map([
  ['escape', 'Esc'],
  ['esc', 'Esc'],
  ['return', 'Enter'],
  ['enter', 'Enter'],
  ['space', 'Space'],
  ['backspace', 'Backspace'],
  ['delete', 'Del'],
  ['insert', 'Ins'],
  ['pageup', 'PgUp'],
  ['pagedown', 'PgDn'],
  ['plus', '+'],
])

const NAMED_KEYS: ReadonlySet<string> = new Set(
  `plus space tab capslock numlock scrolllock backspace delete insert return enter up down left right home end
  pageup pagedown escape esc printscreen num0 num1 num2 num3 num4 num5 num6 num7 num8 num9 numdec numadd numsub
  nummult numdiv`.split(/\s+/),
)

const PUNCTUATION = ')!@#$%^&*(:;<>=,_-.?/~`{}[]|\\\'"'

/** "Control+Alt+Escape" reads "Ctrl+Alt+Esc". */
export function shortcutLabel(accelerator: string): string {
  return accelerator
    .split('+')
    .map(part => {
      const text = part.trim()
      const word = text.toLowerCase()
      return (
        MODIFIER_LABELS.get(word) ?? KEY_LABELS.get(word) ?? (text.length === 1 ? text.toUpperCase() : text)
      )
    })
    .join('+')
}

/** Why this can't be the stop shortcut, or null when it can. */
export function shortcutProblem(accelerator: string): string | null {
  const parts = accelerator.split('+').map(part => part.trim())
  const key = parts.at(-1) ?? ''
  if (accelerator.length > 60 || parts.length < 2 || parts.includes(''))
    return 'Use a combination such as Ctrl+Alt+Esc.'
  if (!isKey(key)) return 'The shortcut needs a key after the modifiers, such as Esc or S.'
  const modifiers = parts.slice(0, -1).map(part => part.toLowerCase())
  if (!modifiers.every(word => MODIFIERS.has(word)))
    return 'Only Ctrl, Alt, Shift and the Windows key can be combined with a key.'
  if (new Set(modifiers).size < modifiers.length) return 'Each modifier can be used once.'
  if (!modifiers.some(word => STRONG_MODIFIERS.has(word)))
    return 'Include Ctrl, Alt or the Windows key so normal typing never triggers it.'
  return null
}

/** Whether this can end a shortcut: a letter, a digit, F1 to F24, a named key or a punctuation mark. */
function isKey(token: string): boolean {
  const word = token.toLowerCase()
  return (
    /^([a-z0-9]|f([1-9]|1[0-9]|2[0-4]))$/.test(word) ||
    NAMED_KEYS.has(word) ||
    (token.length === 1 && PUNCTUATION.includes(token))
  )
}

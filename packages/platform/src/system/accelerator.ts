export type Modifier = 'Control' | 'Alt' | 'AltGr' | 'Shift' | 'Super'

export interface Accelerator {
  readonly modifiers: ReadonlySet<Modifier>
  /** The key as X11 calls it, such as "Escape", "a" or "F5"; a punctuation mark stands for itself. */
  readonly key: string
}

/** Reads a text such as "Control+Alt+Escape"; null when it names no key or an unknown modifier. */
export function parseAccelerator(text: string): Accelerator | null {
  const words = text.split('+').map(word => word.trim())
  const key = keyOf(words.pop() ?? '')
  const modifiers = words.map(word => MODIFIERS.get(word.toLowerCase()))
  if (key === null || !modifiers.every(modifier => modifier !== undefined)) return null
  return { modifiers: new Set(modifiers), key }
}

/** The keys that type a character, by their places on the keyboard, which every system numbers alike. */
const CHARACTER_KEYS_FROM = 2
const CHARACTER_KEYS = "1234567890-=  qwertyuiop[]  asdfghjkl;'` \\zxcvbnm,./"

/**
 * Where the key is that types a character; null for other keys. A shortcut names such a key as a US keyboard does,
 * whatever this one has printed on it: the settings record the pressed key so, and the same press has to work.
 */
export function placeOnKeyboard(key: string): number | null {
  const place = key.length === 1 ? CHARACTER_KEYS.indexOf(key) : -1
  return place < 0 ? null : CHARACTER_KEYS_FROM + place
}

function keyOf(word: string): string | null {
  if (/^[!-~]$/.test(word)) return word.toLowerCase()
  if (/^f([1-9]|1\d|2[0-4])$/i.test(word)) return word.toUpperCase()
  return KEYS.get(word.toLowerCase()) ?? null
}

const MODIFIERS: ReadonlyMap<string, Modifier> = new Map([
  ['control', 'Control'],
  ['ctrl', 'Control'],
  ['commandorcontrol', 'Control'],
  ['cmdorctrl', 'Control'],
  ['alt', 'Alt'],
  ['option', 'Alt'],
  ['altgr', 'AltGr'],
  ['shift', 'Shift'],
  ['super', 'Super'],
  ['meta', 'Super'],
  ['command', 'Super'],
  ['cmd', 'Super'],
])

const KEYS: ReadonlyMap<string, string> = new Map([
  ['plus', '+'],
  ['space', 'space'],
  ['tab', 'Tab'],
  ['capslock', 'Caps_Lock'],
  ['numlock', 'Num_Lock'],
  ['scrolllock', 'Scroll_Lock'],
  ['backspace', 'BackSpace'],
  ['delete', 'Delete'],
  ['insert', 'Insert'],
  ['return', 'Return'],
  ['enter', 'Return'],
  ['up', 'Up'],
  ['down', 'Down'],
  ['left', 'Left'],
  ['right', 'Right'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'Page_Up'],
  ['pagedown', 'Page_Down'],
  ['escape', 'Escape'],
  ['esc', 'Escape'],
  ['printscreen', 'Print'],
  ...Array.from({ length: 10 }, (_, digit) => [`num${digit}`, `KP_${digit}`] as const),
  ['numdec', 'KP_Decimal'],
  ['numadd', 'KP_Add'],
  ['numsub', 'KP_Subtract'],
  ['nummult', 'KP_Multiply'],
  ['numdiv', 'KP_Divide'],
])

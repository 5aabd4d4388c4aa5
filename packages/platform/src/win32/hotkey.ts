import type { Hotkey } from '../platform.ts'
import { type Modifier, parseAccelerator, placeOnKeyboard } from '../system/accelerator.ts'
import type { MessageWindow } from './MessageWindow.ts'
import { lazy } from './native.ts'

const ALT = 1
const CONTROL = 2
const SHIFT = 4
const BITS: Readonly<Record<Modifier, number>> = {
  Alt: ALT,
  Control: CONTROL,
  Shift: SHIFT,
  Super: 8,
  AltGr: ALT | CONTROL,
}

const FUNCTION_KEYS_FROM = 0x70
const PAD_DIGITS_FROM = 0x60
const NAMED_KEYS: Readonly<Record<string, number>> = {
  BackSpace: 0x08,
  Tab: 0x09,
  Return: 0x0d,
  Caps_Lock: 0x14,
  Escape: 0x1b,
  space: 0x20,
  Page_Up: 0x21,
  Page_Down: 0x22,
  End: 0x23,
  Home: 0x24,
  Left: 0x25,
  Up: 0x26,
  Right: 0x27,
  Down: 0x28,
  Print: 0x2c,
  Insert: 0x2d,
  Delete: 0x2e,
  KP_Multiply: 0x6a,
  KP_Add: 0x6b,
  KP_Subtract: 0x6d,
  KP_Decimal: 0x6e,
  KP_Divide: 0x6f,
  Num_Lock: 0x90,
  Scroll_Lock: 0x91,
}

/** Keys that Windows takes from all other programs for Velmora. */
export function createHotkey(messages: MessageWindow): Hotkey {
  const taken = new Map<string, { readonly id: number; readonly onPress: () => void }>()
  let lastId = 0
  const listen = once(() =>
    messages.on('keys', ({ id }) => {
      for (const held of taken.values()) if (held.id === id) held.onPress()
    }),
  )

  return {
    async register(keys, onPress) {
      const accelerator = parseAccelerator(keys)
      const place = accelerator && findKey(accelerator.key)
      if (!accelerator || !place) return 'invalid'
      listen()
      const modifiers = [...accelerator.modifiers].reduce((all, name) => all | BITS[name], place.modifiers)
      const id = ++lastId
      if (!(await messages.order({ do: 'take-keys', id, modifiers, key: place.key }))) return 'taken'
      taken.set(keys, { id, onPress })
      return 'ok'
    },
    release(keys) {
      const held = taken.get(keys)
      taken.delete(keys)
      if (held) void messages.order({ do: 'give-keys-back', id: held.id })
    },
  }
}

interface Place {
  readonly key: number
  /** What has to be held down to type a mark such as "!". */
  readonly modifiers: number
}

function findKey(key: string): Place | null {
  const named = NAMED_KEYS[key]
  if (named) return { key: named, modifiers: 0 }
  const [, row, number = 0] = /^(F|KP_)(\d+)$/.exec(key) ?? []
  if (row === 'F') return { key: FUNCTION_KEYS_FROM + Number(number) - 1, modifiers: 0 }
  if (row) return { key: PAD_DIGITS_FROM + Number(number), modifiers: 0 }
  const { keyAt, keyFor } = functions()
  const place = placeOnKeyboard(key)
  if (place !== null) {
    const found = keyAt(place, 1)
    return found ? { key: found, modifiers: 0 } : null
  }
  const found = keyFor(key.charCodeAt(0))
  return found < 0 ? null : { key: found & 0xff, modifiers: found & 0x100 ? SHIFT : 0 }
}

const functions = lazy(koffi => {
  const user32 = koffi.load('user32.dll')
  const keyAt: (place: number, kind: number) => number = user32.func(
    'uint32 __stdcall MapVirtualKeyW(uint32 place, uint32 kind)',
  )
  const keyFor: (character: number) => number = user32.func('int16 __stdcall VkKeyScanW(uint16 character)')
  return { keyAt, keyFor }
})

function once(run: () => unknown): () => void {
  let done = false
  return () => {
    if (!done) run()
    done = true
  }
}

import type { XEvent, XServer } from 'x11'
import type { Hotkey } from '../platform.ts'
import { type Accelerator, type Modifier, parseAccelerator, placeOnKeyboard } from './accelerator.ts'
import { ask, type Display } from './display.ts'

interface Grab {
  /** As it was registered. */
  readonly keys: string
  readonly accelerator: Accelerator
  readonly onPress: () => void
  place: Place
}

/** Where a key is on this keyboard, and what has to be held down with it. */
interface Place {
  readonly keycode: number
  readonly modifiers: number
}

const SHIFT = 1
const BITS: Readonly<Record<Modifier, number>> = { Shift: SHIFT, Control: 4, Alt: 8, Super: 64, AltGr: 128 }
const ALL_BITS = Object.values(BITS).reduce((all, bit) => all | bit)
/** Caps Lock and Num Lock count as modifiers too, so a key is grabbed with and without each of them. */
const LOCKS = [0, 2, 16, 2 | 16]

/** The display counts a keyboard's keys from here. */
const FIRST_KEYCODE = 8

/** Keys grabbed from the X11 display. Without one, as on Wayland, no program can take a key from all others. */
export function createHotkey(display: Display | null): Hotkey {
  const grabs = new Set<Grab>()
  let server: XServer | null = null
  let released = 0
  let turn: Promise<unknown> = Promise.resolve()

  const heard = (event: XEvent): void => {
    if (event.name === 'MappingNotify') turn = turn.then(followKeyboard)
    if (event.name === 'KeyRelease') released = event.time
    // While a key stays down, the display sends a release and a press of the same moment again and again.
    if (event.name !== 'KeyPress' || event.time === released) return
    for (const { place, onPress } of grabs)
      if (event.keycode === place.keycode && (event.buttons & ALL_BITS) === place.modifiers) onPress()
  }

  /**
   * Another keyboard layout may have the key in another place. The old one is held until the new one is: the
   * display also announces a layout just before the first key of another keyboard.
   */
  const followKeyboard = async (): Promise<void> => {
    for (const held of [...grabs]) {
      const { keycode, modifiers } = held.place
      const place = server && (await findKey(server, held.accelerator))
      if (!server || !place || (place.keycode === keycode && place.modifiers === modifiers)) continue
      if (!grabs.has(held) || !(await take(server, place))) continue
      giveBack(server, held.place)
      held.place = place
    }
  }

  return {
    async register(keys, onPress) {
      const accelerator = parseAccelerator(keys)
      if (!accelerator) return 'invalid'
      const connected = await display?.connect()
      if (!connected) return 'unsupported'
      if (!server) connected.client.on('event', heard)
      server = connected
      const place = await findKey(connected, accelerator)
      if (!place) return 'invalid'
      if (!(await take(connected, place))) return 'taken'
      grabs.add({ keys, accelerator, onPress, place })
      // The settings record the Enter of the number pad as "Return", too.
      const twin = accelerator.key === 'Return' ? { ...accelerator, key: 'KP_Enter' } : null
      const second = twin && (await findKey(connected, twin))
      if (second && (await take(connected, second)))
        grabs.add({ keys, accelerator: twin, onPress, place: second })
      return 'ok'
    },
    release(keys) {
      for (const held of grabs) {
        if (held.keys !== keys) continue
        grabs.delete(held)
        if (server) giveBack(server, held.place)
      }
    },
  }
}

async function findKey(server: XServer, { key, modifiers }: Accelerator): Promise<Place | null> {
  const bits = [...modifiers].reduce((all, modifier) => all | BITS[modifier], 0)
  const place = placeOnKeyboard(key)
  if (place !== null) return { keycode: FIRST_KEYCODE + place, modifiers: bits }
  const { keySyms } = await import('x11')
  const symbol = key.length === 1 ? key.charCodeAt(0) : keySyms[`XK_${key}`]?.code
  const first = server.min_keycode
  const rows = await ask<readonly (readonly number[])[]>(reply =>
    server.client.GetKeyboardMapping(first, server.max_keycode - first + 1, reply),
  )
  const plain = rows.findIndex(row => row[0] === symbol)
  if (plain >= 0) return { keycode: first + plain, modifiers: bits }
  const second = rows.findIndex(row => row[1] === symbol)
  if (second < 0) return null
  // A mark such as "!" is typed with Shift; the digits of the number pad are not.
  return { keycode: first + second, modifiers: key.length === 1 ? bits | SHIFT : bits }
}

/** False when another program has the key. */
async function take(server: XServer, place: Place): Promise<boolean> {
  const goOn = 1
  const requests = LOCKS.map(lock =>
    ask<void>(reply =>
      server.client.GrabKey(
        server.screen[0].root,
        0,
        place.modifiers | lock,
        place.keycode,
        goOn,
        goOn,
        reply,
      ),
    ),
  )
  const answers = await Promise.allSettled(requests)
  const taken = answers.some(answer => answer.status === 'rejected')
  if (taken) giveBack(server, place)
  return !taken
}

function giveBack(server: XServer, { keycode, modifiers }: Place): void {
  for (const lock of LOCKS) server.client.UngrabKey(server.screen[0].root, keycode, modifiers | lock)
}

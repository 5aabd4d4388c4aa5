import { makeIcon } from './icons.ts'
import { koffi, lazy } from './native.ts'
import { user32 } from './user32.ts'

/** Puts a small mark on a window's entry in the taskbar, or takes it away. */
export function markEntry(window: number, png: Uint8Array | null, text: string): boolean {
  const icon = png ? makeIcon(png) : 0
  const done = list().setMark(window, icon, text) === 0
  if (icon) user32().destroyIcon(icon)
  return done
}

/** A hidden entry belongs to a window that is there, but that nobody sees yet. */
export function showEntry(window: number, on: boolean): void {
  if (on) list().add(window)
  else list().remove(window)
}

const TASKBAR_LIST = '{56FDF344-FD6D-11d0-958A-006097C9A090}'
const TASKBAR_LIST_3 = '{EA1AFB91-9E28-4B86-90E9-9E9F8A5EEFAF}'
const IN_THIS_PROCESS = 1

const list = lazy(koffi => {
  const ole32 = koffi.load('ole32.dll')
  const initialise: (reserved: null, apartment: number) => number = ole32.func(
    'int32 __stdcall CoInitializeEx(void *reserved, uint32 apartment)',
  )
  const create: (kind: Buffer, outer: null, context: number, face: Buffer, made: BigUint64Array) => number =
    ole32.func(
      'int32 __stdcall CoCreateInstance(void *kind, void *outer, uint32 context, void *face, void *made)',
    )
  initialise(null, 2)
  const made = new BigUint64Array(1)
  create(guid(TASKBAR_LIST), null, IN_THIS_PROCESS, guid(TASKBAR_LIST_3), made)
  const call = methodsOf(made[0] ?? 0n)
  call<[]>(3, 'int32 __stdcall TaskbarStart(void *self)')()
  return {
    add: call<[number]>(4, 'int32 __stdcall TaskbarAdd(void *self, intptr window)'),
    remove: call<[number]>(5, 'int32 __stdcall TaskbarRemove(void *self, intptr window)'),
    setMark: call<[number, number, string]>(
      18,
      'int32 __stdcall TaskbarMark(void *self, intptr window, intptr icon, str16 text)',
    ),
  }
})

/** The methods of an object of Windows, by their places in its table. Each answers 0 when it worked. */
export function methodsOf(object: bigint) {
  if (object === 0n) throw new Error('Windows does not offer this.')
  const table: bigint = koffi().decode(object, 'void *')
  return <Args extends readonly unknown[]>(
    place: number,
    declaration: string,
  ): ((...args: Args) => number) => {
    const type = koffi().proto(declaration)
    const method: bigint = koffi().decode(table, place * 8, 'void *')
    return (...args) => koffi().call(method, type, object, ...args)
  }
}

/** The bytes of an id as Windows writes it: the first three groups are numbers. */
export function guid(text: string): Buffer {
  const hex = Buffer.from(text.replace(/[{}-]/g, ''), 'hex')
  hex.subarray(0, 4).reverse()
  hex.subarray(4, 6).reverse()
  hex.subarray(6, 8).reverse()
  return hex
}

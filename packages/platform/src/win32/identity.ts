import { lazy } from './native.ts'
import { guid, methodsOf } from './taskbar.ts'

/** What a window tells the taskbar of its application, by the number of the property. */
const ID = 5
const START_COMMAND = 2
const NAME = 4
const APPLICATION = '{9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3}'
const PROPERTY_STORE = '{886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99}'
const TEXT = 31

let identity = ''

/** Names this application to Windows: its windows share an entry in the taskbar, and are none of the browser's. */
export function setIdentity(id: string): void {
  identity = id
  functions().setProcessId(id)
}

/** Gives a window of the browser the application's identity. An entry that the user pins starts the command. */
export function identify(window: number, command: string): void {
  if (identity === '') return
  const made = new BigUint64Array(1)
  if (functions().storeOf(window, guid(PROPERTY_STORE), made) !== 0) return
  describe(made[0] ?? 0n, [
    [START_COMMAND, command],
    [NAME, 'Velmora'],
    // Only with the id do the others count.
    [ID, identity],
  ])
}

function describe(store: bigint, properties: readonly (readonly [property: number, text: string])[]): void {
  const call = methodsOf(store)
  const set = call<[Buffer, object]>(6, 'int32 __stdcall (void *self, void *key, PROPVARIANT *value)')
  for (const [property, text] of properties) {
    const number = Buffer.alloc(4)
    number.writeUInt32LE(property)
    set(Buffer.concat([guid(APPLICATION), number]), { type: TEXT, text })
  }
  call<[]>(2, 'uint32 __stdcall (void *self)')()
}

const functions = lazy(koffi => {
  koffi.struct('PROPVARIANT', {
    type: 'uint16',
    reserved: koffi.array('uint16', 3),
    text: 'str16',
    rest: 'intptr',
  })
  const shell32 = koffi.load('shell32.dll')
  const setProcessId: (id: string) => number = shell32.func(
    'int32 __stdcall SetCurrentProcessExplicitAppUserModelID(str16 id)',
  )
  const storeOf: (window: number, face: Buffer, made: BigUint64Array) => number = shell32.func(
    'int32 __stdcall SHGetPropertyStoreForWindow(intptr window, void *face, void *made)',
  )
  return { setProcessId, storeOf }
})

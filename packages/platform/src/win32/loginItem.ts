import type { LoginItem } from '../platform.ts'
import { lazy } from './native.ts'

const NAME = 'Velmora'
const STARTS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run'
/** Where the Task Manager and the settings of Windows note what the user turned off there. */
const APPROVALS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run'

/** As Windows numbers it: a negative handle. */
const CURRENT_USER = 0x80000001 | 0
const TEXT = 1
const ANY_TYPE = 0xffff
const DONE = 0

/** Starts the program at login through the user's own part of the registry. */
export function createLoginItem(command: readonly string[]): LoginItem {
  return {
    get() {
      const on = read(STARTS) !== null
      return { on, willStart: on && !isTurnedOff(read(APPROVALS)) }
    },
    set(on, args) {
      const { setValue, deleteValue } = functions()
      deleteValue(CURRENT_USER, APPROVALS, NAME)
      if (!on) {
        deleteValue(CURRENT_USER, STARTS, NAME)
        return
      }
      const line = Buffer.from(`${commandLine([...command, ...args])}\0`, 'utf16le')
      if (setValue(CURRENT_USER, STARTS, NAME, TEXT, line, line.length) !== DONE)
        throw new Error('Windows did not let Velmora add itself to the programs that start at login.')
    },
  }
}

/** Joins arguments so that Windows programs take them apart again as they were. */
export function commandLine(args: readonly string[]): string {
  return args
    .map(argument => `"${argument.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, '$1$1')}"`)
    .join(' ')
}

/** An odd first byte stands for off. */
function isTurnedOff(approval: Buffer | null): boolean {
  return ((approval?.[0] ?? 0) & 1) === 1
}

/** The first bytes of a value; null when there is none. */
function read(key: string): Buffer | null {
  const bytes = Buffer.alloc(65_536)
  const size = new Uint32Array([bytes.length])
  const found = functions().getValue(CURRENT_USER, key, NAME, ANY_TYPE, null, bytes, size) === DONE
  return found ? bytes.subarray(0, size[0]) : null
}

const functions = lazy(koffi => {
  const advapi32 = koffi.load('advapi32.dll')
  const getValue: (
    root: number,
    key: string,
    name: string,
    types: number,
    type: null,
    data: Buffer,
    size: Uint32Array,
  ) => number = advapi32.func(
    'int32 __stdcall RegGetValueW(intptr root, str16 key, str16 name, uint32 types, void *type, void *data, void *size)',
  )
  const setValue: (
    root: number,
    key: string,
    name: string,
    type: number,
    data: Buffer,
    size: number,
  ) => number = advapi32.func(
    'int32 __stdcall RegSetKeyValueW(intptr root, str16 key, str16 name, uint32 type, void *data, uint32 size)',
  )
  const deleteValue: (root: number, key: string, name: string) => number = advapi32.func(
    'int32 __stdcall RegDeleteKeyValueW(intptr root, str16 key, str16 name)',
  )
  return { getValue, setValue, deleteValue }
})

import type { LoginItem } from '../platform.ts'
import { entryName, type LoginOptions } from '../system/loginItem.ts'
import { lazy } from './native.ts'

/** Windows starts no longer command lines. */
const MAX_LINE = 260
const STARTS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run'
/** Where the Task Manager and the settings of Windows note what the user turned off there. */
const APPROVALS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run'

/** As Windows numbers it: a negative handle. */
const CURRENT_USER = 0x80000001 | 0
const TEXT = 1
const ANY_TYPE = 0xffff
const DONE = 0

/** Starts the program at login through the user's own part of the registry. */
export function createLoginItem({
  command,
  settings,
}: Pick<LoginOptions, 'command' | 'settings'>): LoginItem {
  return {
    get() {
      const name = entryName(settings())
      const on = read(STARTS, name) !== null
      return { on, willStart: on && !isTurnedOff(read(APPROVALS, name)) }
    },
    set(on, args) {
      const { setValue, deleteValue } = functions()
      const name = entryName(settings())
      deleteValue(CURRENT_USER, APPROVALS, name)
      if (!on) {
        deleteValue(CURRENT_USER, STARTS, name)
        return
      }
      const [node = '', ...rest] = command
      const line = commandLine([node, ...settingArguments(settings()), ...rest, ...args])
      if (line.length > MAX_LINE)
        throw new Error(
          'Windows starts nothing at login whose path is so long. Move Velmora to a shorter one.',
        )
      const value = Buffer.from(`${line}\0`, 'utf16le')
      if (setValue(CURRENT_USER, STARTS, name, TEXT, value, value.length) !== DONE)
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

/** The registry can't hold environment variables, so Node.js sets them before the program begins. */
function settingArguments(settings: Readonly<Record<string, string>>): readonly string[] {
  if (Object.keys(settings).length === 0) return []
  const script = encodeURIComponent(`Object.assign(process.env,${JSON.stringify(settings)})`)
  return ['--import', `data:text/javascript,${script}`]
}

/** An odd first byte stands for off. */
function isTurnedOff(approval: Buffer | null): boolean {
  return ((approval?.[0] ?? 0) & 1) === 1
}

/** The first bytes of a value; null when there is none. */
function read(key: string, name: string): Buffer | null {
  const bytes = Buffer.alloc(65_536)
  const size = new Uint32Array([bytes.length])
  const found = functions().getValue(CURRENT_USER, key, name, ANY_TYPE, null, bytes, size) === DONE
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

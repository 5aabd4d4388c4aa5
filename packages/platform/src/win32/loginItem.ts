import type { LoginItem } from '../platform.ts'
import { entryName, type LoginOptions } from '../system/loginItem.ts'
import { lazy } from './native.ts'
import { CURRENT_USER, DONE, readValue } from './registry.ts'

/** Windows starts no longer command lines. */
const MAX_LINE = 260
const STARTS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run'
/** Where the Task Manager and the settings of Windows note what the user turned off there. */
const APPROVALS = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run'

const TEXT = 1

/** Starts the program at login through the user's own part of the registry. */
export function createLoginItem({
  command,
  settings,
}: Pick<LoginOptions, 'command' | 'settings'>): LoginItem {
  return {
    get() {
      const name = entryName(settings())
      const on = readValue(STARTS, name) !== null
      return { on, willStart: on && !isTurnedOff(readValue(APPROVALS, name)) }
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

const functions = lazy(koffi => {
  const advapi32 = koffi.load('advapi32.dll')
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
  return { setValue, deleteValue }
})

import { lazy } from './native.ts'

/** As Windows numbers it: a negative handle. */
export const CURRENT_USER = 0x80000001 | 0
const ANY_TYPE = 0xffff
export const DONE = 0

/** The first bytes of a value in the user's own part of the registry; null when there is none. */
export function readValue(key: string, name: string): Buffer | null {
  const bytes = Buffer.alloc(65_536)
  const size = new Uint32Array([bytes.length])
  const found = functions()(CURRENT_USER, key, name, ANY_TYPE, null, bytes, size) === DONE
  return found ? bytes.subarray(0, size[0]) : null
}

/** The variables in a text, such as %USERPROFILE%, have been replaced. */
export function readText(key: string, name: string): string | undefined {
  return readValue(key, name)?.toString('utf16le').replace(/\0.*$/s, '')
}

const functions = lazy(koffi => {
  const getValue: (
    root: number,
    key: string,
    name: string,
    types: number,
    type: null,
    data: Buffer,
    size: Uint32Array,
  ) => number = koffi
    .load('advapi32.dll')
    .func(
      'int32 __stdcall RegGetValueW(intptr root, str16 key, str16 name, uint32 types, void *type, void *data, void *size)',
    )
  return getValue
})

import { later, lazy, type NativeFunction } from './native.ts'

const ERROR_IN_FRONT = 0x10 | 0x10000

/** Windows' own box, for when no browser can draw one. Resolves when the user has closed it. */
export async function showError(title: string, text: string): Promise<void> {
  await later(functions().messageBox, 0, text, title, ERROR_IN_FRONT)
}

const functions = lazy(koffi => {
  const messageBox: NativeFunction<[owner: number, text: string, title: string, style: number], number> =
    koffi
      .load('user32.dll')
      .func('int __stdcall MessageBoxW(intptr owner, str16 text, str16 title, uint32 style)')
  return { messageBox }
})

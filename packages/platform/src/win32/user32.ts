import { lazy } from './native.ts'

/** Functions about windows that both threads call. Handles are plain numbers: Windows keeps them within 32 bits. */
export const user32 = lazy(koffi => {
  const library = koffi.load('user32.dll')
  const postMessage: (window: number, message: number, w: number, l: number) => boolean = library.func(
    'bool __stdcall PostMessageW(intptr window, uint32 message, intptr w, intptr l)',
  )
  const postToThread: (thread: number, message: number, w: number, l: number) => boolean = library.func(
    'bool __stdcall PostThreadMessageW(uint32 thread, uint32 message, intptr w, intptr l)',
  )
  const setForeground: (window: number) => boolean = library.func(
    'bool __stdcall SetForegroundWindow(intptr window)',
  )
  const allowForeground: (process: number) => boolean = library.func(
    'bool __stdcall AllowSetForegroundWindow(uint32 process)',
  )
  const createIcon: (
    bytes: Uint8Array,
    size: number,
    isIcon: boolean,
    version: number,
    width: number,
    height: number,
    flags: number,
  ) => number = library.func(
    'intptr __stdcall CreateIconFromResourceEx(void *bytes, uint32 size, bool isIcon, uint32 version, int width, int height, uint32 flags)',
  )
  const destroyIcon: (icon: number) => boolean = library.func('bool __stdcall DestroyIcon(intptr icon)')
  const systemMetric: (metric: number) => number = library.func('int __stdcall GetSystemMetrics(int metric)')
  return { postMessage, postToThread, setForeground, allowForeground, createIcon, destroyIcon, systemMetric }
})

/**
 * The program that the user has just acted in may bring a window to the front, and may hand that right on. So the
 * browser gets it, which draws Velmora's windows.
 */
export function shareForeground(): void {
  const everybody = 0xffffffff
  user32().allowForeground(everybody)
}

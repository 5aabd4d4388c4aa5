import { lazy } from './native.ts'

/**
 * Windows opens a console for every start that comes from none, as at login, and closing that would end Velmora. It
 * disappears once nobody uses it. A terminal has further users and stays.
 */
export function leaveConsole(): void {
  const { usersOfConsole, freeConsole } = functions()
  if (usersOfConsole(new Uint32Array(2), 2) === 1) freeConsole()
}

const functions = lazy(koffi => {
  const kernel32 = koffi.load('kernel32.dll')
  const usersOfConsole: (processes: Uint32Array, room: number) => number = kernel32.func(
    'uint32 __stdcall GetConsoleProcessList(void *processes, uint32 room)',
  )
  const freeConsole: () => boolean = kernel32.func('bool __stdcall FreeConsole()')
  return { usersOfConsole, freeConsole }
})

import { lazy } from './native.ts'

const PER_MONITOR_AWARE_V2 = -4

/**
 * Has Windows tell this process places and sizes in real pixels, not in those of a screen without scaling. It counts
 * only before the first call about windows or screens.
 */
export const seeRealPixels = lazy(koffi => {
  const set: (context: number) => boolean = koffi
    .load('user32.dll')
    .func('bool __stdcall SetProcessDpiAwarenessContext(intptr context)')
  return set(PER_MONITOR_AWARE_V2)
})

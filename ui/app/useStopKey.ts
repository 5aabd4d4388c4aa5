import { useEffect, useEffectEvent } from 'react'
import { acceleratorOf } from '../manage/settings/acceleratorOf.ts'
import { useAppValue } from '../store/useAppStore.ts'
import { DEFAULT_STOP_SHORTCUT, shortcutLabel } from '../text/index.ts'

/**
 * Hears the stop shortcut in this window before any control does. The system may not have let Velmora have these keys
 * everywhere; where it did, they never get here.
 */
export function useStopKey(stop: () => void): void {
  const settings = useAppValue('settings')
  const wanted = keysOf(settings?.stopShortcut.accelerator ?? DEFAULT_STOP_SHORTCUT)
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const pressed = acceleratorOf(event)
    if (!pressed || keysOf(pressed) !== wanted) return
    // There it is pressed to choose it.
    if (document.activeElement?.matches('[data-chooses-shortcut]')) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!event.repeat) stop()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [])
}

/** One shortcut can be written in several ways: "Ctrl+Alt+Esc", "Alt+Control+Escape". */
function keysOf(accelerator: string): string {
  return shortcutLabel(accelerator).split('+').sort().join('+')
}

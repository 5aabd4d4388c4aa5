import { useEffect, useEffectEvent } from 'react'

/**
 * Hears every key press that no control has claimed by preventing its default action, once however long the key is
 * held down. Listening on the window lets the whole page go first.
 */
export function useUnclaimedKeys(handle: (event: KeyboardEvent) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!event.defaultPrevented && !event.isComposing && !event.repeat) handle(event)
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])
}

/** Where the key was pressed, also inside an editor that keeps its own tree. */
export function pressedIn(event: KeyboardEvent): EventTarget | null {
  return event.composedPath()[0] ?? event.target
}

export function isTypingTarget(target: EventTarget | null): target is HTMLElement {
  return (
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))
  )
}

/** The letter that a shortcut names, also on a Greek or Cyrillic keyboard, which has another in its place. */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  return (/^[^ -~]$/.test(key) ? code.replace('Key', '') : key).toLowerCase()
}

export type PageCommand =
  'palette' | 'shortcuts' | 'toggle-rail' | 'new-task' | 'settings' | 'home' | 'activity'

const COMMANDS: Readonly<Record<string, PageCommand>> = {
  k: 'palette',
  b: 'toggle-rail',
  n: 'new-task',
  ',': 'settings',
  '1': 'home',
  '2': 'activity',
}

/** What a key press asks of the page, whichever view shows. */
export function pageCommand(event: KeyboardEvent): PageCommand | null {
  if (event.altKey) return null
  const mod = (event.ctrlKey || event.metaKey) && !event.shiftKey
  if (!mod) return event.key === '?' && !isTypingTarget(pressedIn(event)) ? 'shortcuts' : null
  if (event.key === '/' || event.code === 'Slash') return 'shortcuts'
  return COMMANDS[shortcutKey(event)] ?? null
}

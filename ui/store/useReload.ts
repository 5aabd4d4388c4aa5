import { useEffect, useState } from 'react'
import { type Reading, Reloader, type ReloadRules } from './Reloader.ts'
import { appStore } from './useAppStore.ts'

export interface Reload<T> extends Reading<T> {
  readonly reload: () => Promise<void>
  /** Shows what a change has answered, without reading again. */
  readonly take: (value: T) => void
}

/**
 * Something of the main process that only this component shows: read when it appears and whenever the rules say.
 * `read` and the rules are those of the first drawing, so give the component a key when they depend on a property.
 */
export function useReload<T>(read: () => Promise<T>, rules?: ReloadRules): Reload<T> {
  const [reading, show] = useState<Reading<T>>({ value: null, error: null })
  const [reloader] = useState(() => new Reloader(read, show, rules))
  useEffect(() => reloader.follow(appStore), [reloader])
  return { ...reading, reload: reloader.reload, take: reloader.take }
}

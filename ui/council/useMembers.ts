import { useState } from 'react'
import { type CouncilOption, MAX_MEMBERS } from '../../src/shared/bridge/index.ts'
import { useReload } from '../store/useReload.ts'
import { keepWish, wishedMembers } from './memberWishes.ts'

export interface Members {
  /** Empty until they are read. */
  readonly options: readonly CouncilOption[]
  /** The chosen ones that can take part now. */
  readonly seated: readonly string[]
  /** What to send: those, and after them what was chosen and has stopped, which the council then misses. */
  readonly keys: readonly string[]
  readonly isChosen: (key: string) => boolean
  readonly toggle: (key: string) => void
}

/** Who may sit on the next council, and whom the user wants there. */
export function useMembers(): Members {
  const [chosen, setChosen] = useState<readonly string[] | null>(null)
  const read = async () => {
    const options = await velmora.councilOptions()
    setChosen(chosen => chosen ?? wishedMembers(options))
    return options
  }
  const options = useReload(read, { on: ({ type }) => type === 'ai.status', delayMs: 100 }).value ?? []
  const all = chosen ?? []
  const isAvailable = (key: string) => options.some(option => option.key === key && option.available)
  const seated = all.filter(isAvailable).slice(0, MAX_MEMBERS)
  return {
    options,
    seated,
    keys: [...seated, ...all.filter(key => !isAvailable(key))].slice(0, MAX_MEMBERS),
    isChosen: key => seated.includes(key) || (all.includes(key) && !isAvailable(key)),
    toggle(key) {
      const isSeated = seated.includes(key)
      if (!isSeated && seated.length >= MAX_MEMBERS) return
      const others = all.filter(other => other !== key)
      setChosen(isSeated ? others : [...others, key])
      keepWish(key, !isSeated)
    },
  }
}

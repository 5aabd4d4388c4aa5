import { parseRecord } from '@velmora/core/types'
import { type CouncilOption, DEFAULT_CLAUDE, MAX_MEMBERS } from '../../src/shared/bridge/index.ts'
import { keepChoice, readChoice } from '../store/pageStorage.ts'

const KEY = 'velmora.council.members'

/** Who sits on the next council: the models of this computer and one Claude, unless the user has chosen otherwise. */
export function wishedMembers(options: readonly CouncilOption[]): readonly string[] {
  const wishes = readWishes()
  return options
    .filter(({ key, source, available }) => {
      return available && (wishes[key] ?? (source === 'local' || key === DEFAULT_CLAUDE))
    })
    .map(({ key }) => key)
    .slice(0, MAX_MEMBERS)
}

/** Remembers whom the user has called to the council, or sent away. */
export function keepWish(key: string, wanted: boolean): void {
  keepChoice(KEY, JSON.stringify({ ...readWishes(), [key]: wanted }))
}

function readWishes(): Readonly<Record<string, unknown>> {
  return parseRecord(readChoice(KEY) ?? '') ?? {}
}

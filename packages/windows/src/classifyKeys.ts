import type { ActionClass } from '@velmora/core/tools'

export interface KeyChord {
  readonly class: ActionClass
  readonly consequential: boolean
  /** The chord in words, such as "ctrl+s". */
  readonly label: string
}

type Rule = readonly [keys: readonly string[], actionClass: ActionClass, consequential: boolean]

/** The first rule whose keys are all held decides, whatever else the chord holds. */
const RULES: readonly Rule[] = [
  [['win'], 'system', true],
  [['ctrl', 'shift', 'esc'], 'system', true],
  [['ctrl', 's'], 'write_local', true],
  [['ctrl', 'p'], 'communicate', true],
  [['alt', 'f4'], 'navigate', false],
  [['ctrl', 'w'], 'navigate', false],
  [['ctrl', 'f4'], 'navigate', false],
  [['alt', 'tab'], 'navigate', false],
]

export function classifyKeys(keys: readonly string[]): KeyChord {
  const chord = keys.map(key => key.toLowerCase())
  const rule = RULES.find(([held]) => held.every(key => chord.includes(key)))
  const [, actionClass, consequential] = rule ?? [[], 'input', false]
  return { class: actionClass, consequential, label: chord.join('+') }
}

import { UserError } from '@velmora/ground'
import { type CouncilOption, type CouncilSeat, DEFAULT_CLAUDE, MAX_MEMBERS } from './types.ts'

const PERSPECTIVES = [
  ['Analyst', 'You reason from first principles and facts. Be precise and show the key steps.'],
  [
    'Skeptic',
    'You look for what could be wrong: hidden assumptions, edge cases, risks and counter-arguments.',
  ],
  ['Pragmatist', 'You focus on what works in practice: concrete, actionable, simplest path that holds up.'],
] as const

/** Who takes part: the wished ones that are available, or without any wish those that suggest themselves. */
export function chooseMembers(
  options: readonly CouncilOption[],
  wished: readonly string[] = [],
): readonly CouncilOption[] {
  const isChosen = ({ key, source }: CouncilOption) =>
    wished.length > 0 ? wished.includes(key) : source === 'local' || key === DEFAULT_CLAUDE
  const members = options.filter(option => option.available && isChosen(option)).slice(0, MAX_MEMBERS)
  if (members.length > 0) return members
  throw new UserError(
    'No model can sit on the council yet. Load a model in Models, or add your Anthropic key.',
  )
}

/** A seat for each member; a single one takes three, and looks at the question from three sides. */
export function seatMembers(members: readonly CouncilOption[]): readonly CouncilSeat[] {
  const [only, ...others] = members
  const seats =
    only && others.length === 0
      ? PERSPECTIVES.map(([role, brief]) => ({ ...only, label: `${role} · ${only.label}`, role, brief }))
      : members.map(member => ({ ...member, role: null, brief: null }))
  return seats.map(({ key, label, role, brief }, index) => {
    return { id: `s${index}`, memberKey: key, label, role, brief }
  })
}

import { AgentError } from './AgentError.ts'

/** The checks that an agent's fields are made of. Each gives the value back, or throws a sentence for the user. */

export function refuse(isWrong: boolean, sentence: string): void {
  if (isWrong) throw new AgentError(sentence)
}

export function oneOf<Choice>(allowed: readonly Choice[], value: Choice, sentence: string): Choice {
  refuse(!allowed.includes(value), sentence)
  return value
}

/** `what` begins the sentence: "The purpose is". */
export function text(value: string, what: string, max: number): string {
  const trimmed = value.trim()
  refuse(trimmed.length > max, `${what} too long (${max} characters at most).`)
  return trimmed
}

/** Trimmed, without empty entries and repeats. */
export function list(entries: readonly string[], label: string, max: number, longest: number): string[] {
  const kept = [...new Set(entries.map(entry => entry.trim()).filter(Boolean))]
  refuse(kept.length > max, `${label}: at most ${max} entries.`)
  const long = kept.find(entry => entry.length > longest)
  refuse(long !== undefined, `${label}: "${long?.slice(0, 40)}…" is too long.`)
  return kept
}

/** What was typed is compared with the range before anything rounds it. */
export function amount(value: number | undefined, label: string, min: number, max: number) {
  const isInside = value === undefined || (value >= min && value <= max)
  refuse(!isInside, `${label} must be between ${min} and ${max}.`)
  return value
}

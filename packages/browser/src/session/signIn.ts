import type { SnapshotElement } from './ariaSnapshot.ts'
import type { PageReading } from './PageReading.ts'
import { partsAround } from './surroundings.ts'

/** What a page asks for that lets somebody in: a password, with the name beside it unless that was asked for before. */
export interface SignIn {
  readonly name: SnapshotElement | undefined
}

export function signInOn(page: PageReading): SignIn | undefined {
  const [password, ...more] = secretsOn(page)
  // Those of cards and payments take only digits.
  if (!password || more.length > 0 || password.flags.includes('digits')) return undefined
  const form = [...partsAround(password)].find(({ actions }) => actions.length > 0)
  const written = (form?.fields ?? []).filter(({ role }) => WRITTEN.has(role))
  const [name, ...others] = written.filter(field => field !== password)
  return others.length > 0 ? undefined : { name }
}

const WRITTEN: ReadonlySet<string> = new Set(['textbox', 'combobox', 'searchbox'])

export function secretsOn({ elements }: PageReading): readonly SnapshotElement[] {
  return [...elements.values()].filter(({ flags }) => flags.includes('secret'))
}

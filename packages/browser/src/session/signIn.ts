import type { KnownEntry } from './Entries.ts'
import type { PageReading } from './PageReading.ts'
import { partsAround } from './partsAround.ts'
import type { SnapshotElement } from './SnapshotElement.ts'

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

/** Who signed in has nothing to do with what they do then. */
export function isOfSignIn(
  entries: readonly KnownEntry[],
  page: PageReading,
): (entry: KnownEntry) => boolean {
  const signIn = signInOn(page)
  // Many a form has an empty one that nobody sees, to keep the browser from filling in the others.
  if (!signIn || secretsOn(page).every(({ text }) => text === '')) return () => false
  const { name } = signIn
  // Many a site asks for the name first, and on the next page for the password.
  const before = name ? undefined : entries.findLast(({ value }) => NAME.test(value))
  return entry => entry === before || entry.ref === name?.ref
}

/** "anna", "anna@home.example" or a telephone number, and no amount. */
const NAME = /\p{L}|\d{7}/u

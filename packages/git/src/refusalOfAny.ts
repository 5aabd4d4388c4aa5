import { readdir, realpath } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'
import { LINKED } from './lookFolder.ts'
import type { Repository } from './Repository.ts'
import type { Git } from './settings.ts'
import { smallText } from './smallText.ts'

/** Why git may not use a place, or nothing when it may. Some are places of a repository. */
export type RefusalOf = (place: string, of?: Source) => Promise<string | undefined>

interface Source {
  readonly repository: Repository
  readonly git: Git
}

/** Why git may not use a repository, if one of its places may not be used. */
export async function refusalOfAny(
  repository: Repository,
  refusalOf: RefusalOf,
  git: Git,
): Promise<string | undefined> {
  for (const place of await placesOf(repository)) {
    const refusal = await refusalOf(place, { repository, git })
    if (refusal) return refusal
  }
  return undefined
}

/**
 * Every place from which git would take what it shows of a repository, with all links followed. One of them may be
 * another repository, whose history would show then.
 */
async function placesOf({ own, common, tree }: Repository): Promise<readonly string[]> {
  const { join } = systemPath()
  const entries = [join(own, 'HEAD'), join(own, 'index'), ...LINKED.map(name => join(common, name))]
  const stores = new Set<string>()
  await addStore(stores, join(common, 'objects'))
  const found = await Promise.all(entries.map(entry => ifPresent(realpath(entry))))
  return [
    ...new Set([
      ...(tree === undefined ? [] : [tree]),
      own,
      common,
      ...stores,
      ...found.filter(place => place !== undefined),
    ]),
  ]
}

/** Adds a folder of versions with all those that it names in turn. */
async function addStore(stores: Set<string>, folder: string): Promise<void> {
  const { join, resolve } = systemPath()
  const place = await ifPresent(realpath(folder))
  if (place === undefined || stores.has(place)) return
  stores.add(place)
  const links = (await readdir(place, { withFileTypes: true })).filter(entry => entry.isSymbolicLink())
  for (const { name } of links) {
    const target = await ifPresent(realpath(join(place, name)))
    if (target !== undefined) stores.add(target)
  }
  const others = await smallText(join(place, 'info/alternates'))
  for (const line of others?.split('\n') ?? []) {
    // In quotes it can be spelt in many ways, and only stands for itself.
    if (line.startsWith('"')) stores.add(line)
    else if (line && !line.startsWith('#')) await addStore(stores, resolve(place, line))
  }
}

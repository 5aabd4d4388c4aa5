import { lstat, realpath } from 'node:fs/promises'
import { ifPresent, realpathEffective, shareBehind, systemPath } from '@velmora/ground'
import { isSeenByLooks, mayLeadOut, placeOf } from './entries.ts'
import { isGitFolder } from './isGitFolder.ts'
import type { Repository } from './Repository.ts'
import type { Git } from './settings.ts'
import { smallText } from './smallText.ts'
import { type Part, strangeIn } from './strangeIn.ts'

/** Why git may not use a place, or nothing when it may. Some are places of a repository. */
export type RefusalOf = (place: string, of?: Source) => Promise<string | undefined>

interface Source {
  readonly repository: Repository
  readonly git: Git
}

export interface Refusal {
  /** In whole sentences. */
  readonly reason: string
  /** It lies where git may not go. Else something is wrong with the repository itself. */
  readonly isElsewhere: boolean
}

/**
 * Why git may not use a repository, if any of its places may not be used. What git writes goes through links, and it
 * prints what it reads through them. So each one has to lead to the same entry of a repository that may be used, too.
 */
export async function refusalOfAny(
  repository: Repository,
  refusalOf: RefusalOf,
  git: Git,
  { isLook = false } = {},
): Promise<Refusal | undefined> {
  const { join, resolve } = systemPath()
  const { own, common, tree } = repository
  const folders = new Set<string>()
  const stores = new Set<string>()

  const ask = async (place: string, why = ''): Promise<Refusal | undefined> => {
    const refusal = await refusalOf(place, { repository, git })
    return refusal ? { reason: refusal + why, isElsewhere: true } : undefined
  }
  /** Judges what lies in a git folder or, with a name, in a folder that stands for this entry of one. */
  const enter = async (folder: string, name?: string): Promise<Refusal | undefined> => {
    const isLeftOut = ({ entry }: Part) => isLook && !isSeenByLooks(entry)
    const isEntered = (part: Part) =>
      // Repositories of submodules are judged by themselves.
      !isLeftOut(part) && !(part.entry === 'modules' && isGitFolder(part.place))
    for (const part of await strangeIn(folder, name, folders, isEntered)) {
      if (isLeftOut(part) || mayLeadOut(part.entry)) continue
      const refusal = await judge(part)
      if (refusal) return refusal
    }
    return undefined
  }
  const judge = async ({ place, entry }: Part): Promise<Refusal | undefined> => {
    const status = await ifPresent(lstat(place))
    if (!status) return undefined
    if (!status.isSymbolicLink())
      return wrong(`"${place}" is no file but a pipe or a device, for which git would wait.`)
    // Windows signs the user in wherever it only looks at a share.
    const target = (await shareBehind(place)) ?? (await realpathEffective(place))
    if (target === undefined || !isEntry(target, entry))
      return wrong(
        `"${place}" is a link to "${target ?? 'nowhere'}", and git would read or write there. Remove the link if you don't need it.`,
      )
    return (await ask(target, ` The link "${place}" leads there.`)) ?? enter(target, entry)
  }
  /** Judges a folder of versions with all those that it names in turn. */
  const enterStore = async (folder: string): Promise<Refusal | undefined> => {
    const store = await ifPresent(realpath(folder))
    if (store === undefined || stores.has(store)) return undefined
    stores.add(store)
    const refusal = (await ask(store)) ?? (await enter(store, 'objects'))
    if (refusal) return refusal
    const others = await smallText(join(store, 'info/alternates'))
    for (const line of others?.split('\n') ?? []) {
      if (!line || line.startsWith('#')) continue
      // In quotes it can be spelt in many ways, and only stands for itself.
      const refusal = await (line.startsWith('"') ? ask(line) : enterStore(resolve(store, line)))
      if (refusal) return refusal
    }
    return undefined
  }

  for (const place of new Set([tree ?? own, own, common])) {
    const refusal = await ask(place)
    if (refusal) return refusal
  }
  return (await enter(common)) ?? (await enter(own)) ?? enterStore(placeOf(repository, 'objects'))
}

function wrong(reason: string): Refusal {
  return { reason, isElsewhere: false }
}

/** Whether a place is or lies in an entry of a git folder. Before there were other ways, HEAD was a link to a branch. */
function isEntry(place: string, name: string): boolean {
  const { basename, dirname } = systemPath()
  const parent = dirname(place)
  if (parent === place) return false
  const isNamed = basename(place) === name || (name === 'HEAD' && basename(place) === 'refs')
  return (isNamed && isGitFolder(parent)) || isEntry(parent, name)
}

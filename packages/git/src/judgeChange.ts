import { realpath } from 'node:fs/promises'
import { digestOf, plainLine, shareBehind, systemPath } from '@velmora/ground'
import { addedBy } from './addedBy.ts'
import { addressesOf } from './addresses.ts'
import { type Brought, broughtBy, placeIn } from './brought.ts'
import { environmentToChange } from './environment.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { ADDRESS } from './harmlessSettings.ts'
import type { GitCommand, PreparedGit } from './PreparedGit.ts'
import { commonFolderOf, isPartial, type Repository } from './Repository.ts'
import { type RefusalOf, refusalOfAny } from './refusalOfAny.ts'
import { repositoriesInside } from './repositoriesInside.ts'
import { settingsIn } from './settings.ts'

/** Prepares a command that may do more than look, with everything that has to be agreed to first. */
export async function judgeChange(
  { file, args, cwd, env, signal, refusalOf }: GitCommand,
  line: GitLine,
  folder: string,
  repository: Repository | undefined,
): Promise<PreparedGit> {
  const git = { file, env }
  const { join, resolve } = systemPath()
  const settings = repository ? ((await settingsIn(join(repository.common, 'config'), git)) ?? []) : []
  const addresses = await addressesOf(line, repository, settings, git)
  const named = [
    ...valuesOf(line, '--git-dir'),
    ...(line.options.includes('--bare') ? ['.'] : []),
    ...addresses.filter(address => !ADDRESS.test(address)),
  ]
  // Git takes some names from the top of the project.
  const from = [...new Set([folder, repository?.tree ?? folder])]
  const others = await Promise.all(
    named.map(async name => {
      const address = name.replace(/^file:\/\/(?=\/)/, '')
      const places = from.map(each => repositoriesAt(resolve(each, address), refusalOf))
      return (await Promise.all(places)).flat()
    }),
  )
  const compared = line.command === 'diff' ? line.rest.filter(arg => !arg.startsWith('-')) : []
  const refusals = [
    ...compared.map(name => refusalToShow(resolve(folder, name), refusalOf)),
    ...valuesOf(line, '--work-tree').map(place => refusalOf(resolve(folder, place))),
    ...others.flat().map(other => refusalOfAny(other, refusalOf, git)),
  ]
  const refusal = (await Promise.all(refusals)).find(each => each !== undefined)
  if (refusal) return { ok: false, error: refusal }

  const inside = repository ? await repositoriesInside(repository, git, signal) : []
  const all = [...(repository ? [repository] : []), ...inside, ...others.flat()]
  const top = repository?.tree ?? repository?.common ?? folder
  const mayAskServers = async (each: Repository) =>
    (!STAYS_HERE.has(line.command) && !others.flat().includes(each)) || (await isPartial(each, git))
  const groups = await Promise.all([
    ...all.map(async each => {
      const asks = await mayAskServers(each)
      const isSettled = (address: string) => !asks || (each === repository && addresses.includes(address))
      return broughtBy({ ...each, top, isSettled }, git)
    }),
    ...inside.map(async each => {
      const isElsewhere = await refusalOfAny(each, refusalOf, git)
      return isElsewhere
        ? [{ text: `${each.own} (repository of ${placeIn({ top }, each.tree ?? each.own)})` }]
        : []
    }),
  ])
  const unknown = named.filter((_, index) => others[index]?.length === 0)
  const brought: readonly Brought[] = [
    ...groups.flat(),
    ...unknown.map(name => ({ text: `${name} (address)` })),
    ...addedBy(line, settings),
  ]
  const ready = {
    ok: true,
    toRun: async () => ({ file, args, cwd, env: environmentToChange(env) }),
    addresses: addresses.map(withoutSignIn),
  } as const
  if (brought.length === 0) return ready
  const text = [...new Set(brought.map(each => plainLine(each.text)))].sort().join('\n')
  const programs = {
    text,
    folder: top,
    digest: digestOf([text, ...brought.map(each => each.digest ?? '').sort()]),
    mayChange: !KEEPS_FILES.has(line.command) && brought.some(({ isInTree }) => isInTree),
  }
  return { ...ready, programs }
}

/** It may hold a password, or pretend to be the name of the server. */
function withoutSignIn(address: string): string {
  return address.replace(/^(\w+:\/\/)[^/]*@/, '$1')
}

/** These leave the project's files as they are. */
const KEEPS_FILES = new Set(
  `add blame branch cat-file commit config describe diff fetch grep log ls-files push remote rev-parse show status
  tag`.split(/\s+/),
)

/** These ask a server only for versions that are missing here. */
const STAYS_HERE = new Set(
  `add branch checkout cherry-pick clone commit config gc init merge mv rebase reset restore revert rm stash switch
  tag`.split(/\s+/),
)

/**
 * Why git may not show a file, by where links lead: of two of which one isn't the repository's, it shows both. What isn't
 * there is the name of a version.
 */
async function refusalToShow(place: string, refusalOf: RefusalOf): Promise<string | undefined> {
  // Windows signs the user in wherever it only looks at a share.
  const real = (await shareBehind(place)) ?? (await realpath(place).catch(() => undefined))
  return real === undefined ? undefined : refusalOf(real)
}

/** A folder as an address can stand for itself or for what lies in it. */
async function repositoriesAt(place: string, refusalOf: RefusalOf): Promise<readonly Repository[]> {
  const { join } = systemPath()
  // Windows signs the user in wherever it only looks at a share.
  const share = await shareBehind(place)
  if (share !== undefined && (await refusalOf(share))) return []
  const candidates = [place, join(place, '.git'), `${place}.git`, join(`${place}.git`, '.git')]
  const found = candidates.map(async candidate => {
    const own = await realpath(candidate).catch(() => undefined)
    const isOne = own !== undefined && (await realpath(join(own, 'HEAD')).catch(() => undefined))
    return isOne ? [{ own, common: await commonFolderOf(own), tree: undefined }] : []
  })
  return (await Promise.all(found)).flat()
}

import { lstat, realpath } from 'node:fs/promises'
import { digestOf, plainLine, realpathEffective, shareBehind, systemPath } from '@velmora/ground'
import { versionOf } from '@velmora/programs'
import { addedBy } from './addedBy.ts'
import { addressesOf, pushesInside } from './addresses.ts'
import { type Brought, broughtBy, isInTree, placeIn, versioned } from './brought.ts'
import { environmentToChange } from './environment.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { lfsServersOf } from './lfsServers.ts'
import { ownPrograms } from './ownPrograms.ts'
import type { GitCommand, PreparedGit } from './PreparedGit.ts'
import { isPartial, type Repository } from './Repository.ts'
import { reachOf } from './reach.ts'
import { type RefusalOf, refusalOfAny } from './refusalOfAny.ts'
import { repositoriesInside } from './repositoriesInside.ts'
import type { Git } from './settings.ts'
import { type SettingInUse, settingsOf } from './settingsOf.ts'
import { talkIn } from './talk.ts'

/** Prepares a command that may do more than look, with everything that has to be agreed to first. */
export async function judgeChange(
  { file, args, cwd, env, signal, refusalOf, asksForServers }: GitCommand,
  line: GitLine,
  folder: string,
  repository: Repository | undefined,
): Promise<PreparedGit> {
  const git = { file, env }
  const { resolve } = systemPath()
  const reach = await reachOf(line, folder, repository, { refusalOf, asksForServers }, git)
  if (typeof reach === 'string') return { ok: false, error: reach }
  const { settings, addresses, others, unknown, elsewhere } = reach
  const shown = SHOWS_FILES.has(line.command) ? line.rest.filter(arg => !arg.startsWith('-')) : []
  const refusals = await Promise.all([
    ...shown.map(name => refusalToShow(resolve(folder, name), refusalOf)),
    ...valuesOf(line, '--work-tree').map(place => refusalOf(resolve(folder, place))),
  ])
  const refusal = refusals.find(each => each !== undefined)
  if (refusal) return { ok: false, error: refusal }

  const inside = repository ? await repositoriesInside(repository, git, signal) : []
  const all = [...(repository ? [repository] : []), ...inside, ...others]
  const top = repository?.tree ?? repository?.common ?? folder
  const mayAskServers = async (each: Repository) =>
    (!STAYS_HERE.has(line.command) && !others.includes(each)) || (await isPartial(each, git))
  const groups = await Promise.all([
    ...all.map(async each => {
      const asks = await mayAskServers(each)
      const isSettled = (address: string) => !asks || (each === repository && addresses.includes(address))
      return broughtBy({ ...each, top, isSettled, settings }, git)
    }),
    ...inside.map(async each => {
      const refusal = await refusalOfAny(each, refusalOf, git)
      if (refusal && !refusal.isElsewhere) throw new Error(refusal.reason)
      return refusal
        ? [{ text: `${each.own} (repository of ${placeIn({ top }, each.tree ?? each.own)})` }]
        : []
    }),
  ])
  const brought: readonly Brought[] = [
    ...groups.flat(),
    ...unknown.map(name => ({ text: `${name} (address)` })),
    ...elsewhere.map(place => ({ text: `${place} (repository elsewhere on this computer)` })),
    ...addedBy(line, settings),
  ]
  const inner = pushesInside(line, settings) ? await addressesInside(inside, line, settings, git, top) : []
  const lfsServers = talkIn(line) ? await lfsServersOf(repository, settings, git) : []
  const keepsFiles = KEEPS_FILES.has(line.command)
  const own = await ownPrograms(settings, top)
  const target = line.command === 'clone' ? resolve(folder, talkIn(line)?.words[1] ?? '') : top
  const ready = {
    ok: true,
    ...(own && { own }),
    ...(!keepsFiles && { changes: (await realpathEffective(target)) ?? target }),
    toRun: async () => ({ file, args, cwd, env: environmentToChange(env, settings) }),
    addresses: [
      ...addresses.map(withoutSignIn),
      ...inner,
      ...lfsServers.map(server => `${withoutSignIn(server)} (large files)`),
    ],
  } as const
  if (brought.length === 0) return ready
  const leads = brought.flatMap(each => each.leads ?? [])
  const version = await versionOf(leads)
  const { files, folders: places, looksFurther } = version ?? UNREADABLE
  const used = [...files]
    .filter(([file]) => !leads.some(({ path }) => path === file))
    .map(([file, digest]) => versioned(`${placeIn({ top }, file)} (used by these)`, digest))
  const text = [...new Set([...brought, ...used].map(each => plainLine(each.text)))].sort().join('\n')
  const folders = { top, ...(repository ?? { own: top, common: top }) }
  const isChangeable =
    brought.some(each => each.isInTree) || [...files.keys()].some(file => isInTree(file, folders))
  const programs = {
    text,
    folder: top,
    files,
    folders: places,
    looksFurther,
    digest: digestOf([text, version?.digest]),
    lasts: version !== undefined && !brought.some(each => each.isUnclear) && (keepsFiles || !isChangeable),
  }
  return { ...ready, programs }
}

/** Where a push takes what is new in the repositories inside. */
async function addressesInside(
  inside: readonly Repository[],
  line: GitLine,
  settings: readonly SettingInUse[],
  git: Git,
  top: string,
): Promise<readonly string[]> {
  const ofUser = settings.filter(({ from }) => from === 'user')
  const found = inside.map(async each => {
    const all = [...ofUser, ...(await settingsOf(each, git))]
    // Git names the same remote there, if there is one.
    const isNamed = all.some(({ name }) => name === `remote.${talkIn(line)?.words[0]}.url`)
    const addresses = await addressesOf(isNamed ? line : { ...line, rest: [] }, each, all)
    return addresses.map(
      address => `${withoutSignIn(address)} (for ${placeIn({ top }, each.tree ?? each.own)})`,
    )
  })
  return (await Promise.all(found)).flat()
}

const UNREADABLE = { files: new Map<string, string>(), folders: new Set<string>(), looksFurther: true }

/** It may hold a password, or pretend to be the name of the server. */
function withoutSignIn(address: string): string {
  return address.replace(/^(\w+:\/\/)[^/]*@/, '$1')
}

/** Given a path, these show the file that is there now. */
export const SHOWS_FILES: ReadonlySet<string> = new Set(['blame', 'diff'])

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

/** Why git may not show a file, by where it really is. What isn't there is the name of a version. */
async function refusalToShow(place: string, refusalOf: RefusalOf): Promise<string | undefined> {
  const shown = await shownPlace(place)
  return shown === undefined ? undefined : refusalOf(shown)
}

/**
 * Where git finds the file at a path, if there is one. It goes through linked folders, and shows of a link itself only
 * where that leads.
 */
export async function shownPlace(place: string): Promise<string | undefined> {
  const { basename, dirname, join } = systemPath()
  // Windows signs the user in wherever it only looks at a share.
  const share = await shareBehind(place)
  if (share !== undefined) return share
  const isThere = await lstat(place).catch(() => undefined)
  return isThere && join(await realpath(dirname(place)), basename(place))
}

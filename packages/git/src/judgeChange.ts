import { realpathEffective, systemPath } from '@velmora/ground'
import { addedBy } from './addedBy.ts'
import { type Brought, broughtBy, placeIn } from './brought.ts'
import { environmentToChange } from './environment.ts'
import { foreignPrograms } from './foreignPrograms.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { ownPrograms } from './ownPrograms.ts'
import type { GitCommand, PreparedGit } from './PreparedGit.ts'
import { isPartial, type Repository } from './Repository.ts'
import { reachOf } from './reach.ts'
import { readFiles } from './readFiles.ts'
import { refusalOfAny } from './refusalOfAny.ts'
import { repositoriesInside } from './repositoriesInside.ts'
import { serversOf } from './serversOf.ts'
import { talkIn } from './talk.ts'
import { keepsFiles, staysHere } from './useOf.ts'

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
  const trees = valuesOf(line, '--work-tree').map(place => resolve(folder, place))
  for (const place of [...(await readFiles(line, folder)), ...trees]) {
    const refusal = await refusalOf(place)
    if (refusal) return { ok: false, error: refusal }
  }

  const inside = repository ? await repositoriesInside(repository, git, signal) : []
  const all = [...(repository ? [repository] : []), ...inside, ...others]
  const top = repository?.tree ?? repository?.common ?? folder
  // A new repository comes from one of the others.
  const asksNobody = staysHere(line) || line.command === 'clone'
  const mayAskServers = async (each: Repository) =>
    (!asksNobody && !others.includes(each)) || (await isPartial(each, git))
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
  const staysSame = keepsFiles(line)
  const own = await ownPrograms(settings, top)
  const target = line.command === 'clone' ? resolve(folder, talkIn(line)?.words[1] ?? '') : top
  const folders = { top, ...(repository ?? { own: top, common: top }) }
  return {
    ok: true,
    toRun: async () => ({ file, args, cwd, env: environmentToChange(env, line, settings) }),
    addresses: await serversOf(line, addresses, { top, repository, inside, settings }, git),
    ...(!staysSame && { changes: (await realpathEffective(target)) ?? target }),
    ...(own && { own }),
    ...(brought.length > 0 && { programs: await foreignPrograms(brought, folders, staysSame) }),
  }
}

import { realpath } from 'node:fs/promises'
import { isWithin, shareBehind, systemPath } from '@velmora/ground'
import { addressesOf } from './addresses.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { ADDRESS } from './harmlessSettings.ts'
import type { GitCommand } from './PreparedGit.ts'
import { commonFolderOf, type Repository } from './Repository.ts'
import { type RefusalOf, refusalOfAny } from './refusalOfAny.ts'
import { refuseTraps } from './refuseTraps.ts'
import type { Git } from './settings.ts'
import { type SettingInUse, settingsInUse } from './settingsOf.ts'
import { talkIn } from './talk.ts'
import { staysHere } from './useOf.ts'

/** What a command has to do with besides the repository of its folder. */
export interface Reach {
  /** Also those that it sets for itself. */
  readonly settings: readonly SettingInUse[]
  /** With whom it talks. */
  readonly addresses: readonly string[]
  /** On this computer. Each may be used. */
  readonly others: readonly Repository[]
  /** Names of which nobody can say what they lead to. */
  readonly unknown: readonly string[]
  /** Folders among the servers that may be used only if the user agrees. */
  readonly elsewhere: readonly string[]
}

/** Gives the reason when one of the repositories may not be used. */
export async function reachOf(
  line: GitLine,
  folder: string,
  repository: Repository | undefined,
  { refusalOf, asksForServers = false }: Pick<GitCommand, 'refusalOf' | 'asksForServers'>,
  git: Git,
): Promise<Reach | string> {
  const { resolve } = systemPath()
  // Git takes some names from the top of the project.
  const from = [...new Set([folder, repository?.tree ?? folder])]
  const find = async (names: readonly string[]) => {
    const found = names.map(async name => {
      const address = name.replace(/^file:\/\/(?=\/)/, '')
      return (await Promise.all(from.map(each => repositoriesAt(resolve(each, address), refusalOf)))).flat()
    })
    const groups = await Promise.all(found)
    return { all: groups.flat(), unknown: names.filter((_, index) => groups[index]?.length === 0) }
  }
  const refusalAmong = async (repositories: readonly Repository[], refusalOf: RefusalOf) => {
    for (const each of repositories) {
      await refuseTraps(each.own, git)
      const refusal = await refusalOfAny(each, refusalOf, git)
      if (refusal) return refusal.reason
    }
    return undefined
  }

  const chosen = await find([
    ...valuesOf(line, '--git-dir'),
    ...(line.options.includes('--bare') ? ['.'] : []),
  ])
  // A new repository gets what is in it, hooks and settings, too.
  const templates = (talkIn(line)?.templates ?? []).filter(Boolean).map(name => {
    const place = resolve(folder, name)
    return { own: place, common: place, tree: undefined }
  })
  // Any word of a command that nobody here knows could name one.
  const isKnown = talkIn(line) !== undefined || staysHere(line)
  const named = isKnown ? [] : (await find(line.rest.filter(arg => !arg.startsWith('-')))).all
  const refusal = await refusalAmong([...chosen.all, ...templates, ...named], refusalOf)
  if (refusal) return refusal
  const used = chosen.all.at(-1) ?? repository
  const settings = await settingsInUse(used, folder, line, git)
  const addresses = await addressesOf(line, used, settings)
  const servers = await find(addresses.filter(address => !ADDRESS.test(address)))
  const others = [...chosen.all, ...templates, ...named, ...servers.all]
  const unknown = [...chosen.unknown, ...servers.unknown]
  const elsewhere = new Set<string>()
  const refusalOfServer: RefusalOf = async (place, of) => {
    const refusal = await refusalOf(place, of)
    const server = asksForServers ? servers.all.find(({ common }) => isWithin(place, common)) : undefined
    if (!refusal || !server) return refusal
    elsewhere.add(server.common)
    return undefined
  }
  const refusalAmongServers = await refusalAmong(servers.all, refusalOfServer)
  return refusalAmongServers ?? { settings, addresses, others, unknown, elsewhere: [...elsewhere] }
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

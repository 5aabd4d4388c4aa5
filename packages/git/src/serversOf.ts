import { addressesOf, possibleAddresses } from './addresses.ts'
import { placeIn } from './brought.ts'
import type { GitLine } from './gitLine.ts'
import { lfsServersOf } from './lfsServers.ts'
import type { Repository } from './Repository.ts'
import type { Git, GitSetting } from './settings.ts'
import { type SettingInUse, settingsOf } from './settingsOf.ts'
import { talkIn } from './talk.ts'
import { staysHere } from './useOf.ts'

interface Project {
  /** From which places are named. */
  readonly top: string
  readonly repository: Repository | undefined
  /** Those among its files. */
  readonly inside: readonly Repository[]
  /** All that the command uses. */
  readonly settings: readonly SettingInUse[]
}

/**
 * With whom a command talks besides the `addresses` that it names, and the same of these: as the user reads it. Of a
 * command that nobody here knows, with whom it could.
 */
export async function serversOf(
  line: GitLine,
  addresses: readonly string[],
  { top, repository, inside, settings }: Project,
  git: Git,
): Promise<readonly string[]> {
  if (!talkIn(line)) return staysHere(line) ? [] : possibleAddresses(line, settings).map(withoutSignIn)
  const ofUser = settings.filter(({ from }) => from === 'user')
  const others = pushesInside(line, settings) ? inside : []
  const named = others.map(async each => {
    const found = await addressesInside(line, each, [...ofUser, ...(await settingsOf(each, git))])
    return found.map(address => `${withoutSignIn(address)} (for ${placeIn({ top }, each.tree ?? each.own)})`)
  })
  const ofFiles = await lfsServersOf(repository, settings, git)
  return [
    ...addresses.map(withoutSignIn),
    ...(await Promise.all(named)).flat(),
    ...ofFiles.map(server => `${withoutSignIn(server)} (large files)`),
  ]
}

/** Whether a push also pushes what is new in the repositories inside, each to its own server. */
function pushesInside({ command, rest }: GitLine, settings: readonly GitSetting[]): boolean {
  const setting = settings.findLast(({ name }) =>
    /^(?:push\.recursesubmodules|submodule\.recurse)$/.test(name),
  )
  const option = rest.findLast(arg => /^--(?:no-)?recurse-submodules/.test(arg))
  const how = option ?? setting?.value ?? 'no'
  return command === 'push' && !/^--no-|(?:^|=)(?:check|no|false|off|0|)$/i.test(how)
}

/** Git names the same remote there, if there is one. */
function addressesInside(line: GitLine, inside: Repository, settings: readonly GitSetting[]) {
  const isNamed = settings.some(({ name }) => name === `remote.${talkIn(line)?.words[0]}.url`)
  return addressesOf(isNamed ? line : { ...line, rest: [] }, inside, settings)
}

/** It may hold a password, or pretend to be the name of the server. */
function withoutSignIn(address: string): string {
  return address.replace(/^(\w+:\/\/)[^/]*@/, '$1')
}

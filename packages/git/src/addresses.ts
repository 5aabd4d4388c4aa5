import { placeOf } from './entries.ts'
import { type GitLine, withoutLfs } from './gitLine.ts'
import { ADDRESS, remotesIn } from './harmlessSettings.ts'
import type { Repository } from './Repository.ts'
import type { GitSetting } from './settings.ts'
import { smallText } from './smallText.ts'
import { talkIn } from './talk.ts'

/** With whom a command talks, as it says itself or by all settings that git would use. */
export async function addressesOf(
  line: GitLine,
  repository: Repository | undefined,
  all: readonly GitSetting[],
): Promise<readonly string[]> {
  const { command, rest } = withoutLfs(line)
  const words = talkIn(line)?.words
  if (!words) return []
  const values = (name: string) => all.filter(setting => setting.name === name).map(({ value }) => value)
  const remotes = [...new Set(all.flatMap(({ name }) => /^remote\.(.*)\.url$/s.exec(name)?.[1] ?? []))]
  const isToAll = rest.includes('--all') && command !== 'push'
  const named = isToAll || rest.includes('--multiple') ? remotes : words.slice(0, 1)
  const branch = named.length === 0 && repository ? await branchOf(repository) : ''
  const isPush = command === 'push'
  // Of several values the last one counts.
  const usual =
    (isPush && (values(`branch.${branch}.pushremote`).at(-1) ?? values('remote.pushdefault').at(-1))) ||
    (values(`branch.${branch}.remote`).at(-1) ?? (remotes.length === 1 ? remotes[0] : undefined) ?? 'origin')
  const isSet = all.some(({ name }) => name.startsWith(`remote.${usual}.`))
  if (named.length === 0 && usual === 'origin' && !isSet) return []
  return (named.length > 0 ? named : [usual]).flatMap(name => addressesBehind(name, isPush, all))
}

/** Where a remote leads, or an address that stands in its place. */
function addressesBehind(name: string, isPush: boolean, all: readonly GitSetting[]): readonly string[] {
  const values = (key: string) =>
    all.filter(setting => setting.name === `remote.${name}.${key}`).map(({ value }) => value)
  const pushed = isPush ? values('pushurl') : []
  if (pushed.length > 0) return pushed.map(url => inFull(url, 'insteadof', all))
  const urls = values('url')
  return (urls.length > 0 ? urls : [name]).map(url => {
    const full = isPush ? inFull(url, 'pushinsteadof', all) : url
    return full === url ? inFull(url, 'insteadof', all) : full
  })
}

/**
 * With whom a command could talk of which nobody knows what it does: an alias, or a program of its own. That is whoever
 * it names, also through aliases, or else everybody whom the settings name for it.
 */
export function possibleAddresses({ command, rest }: GitLine, all: readonly GitSetting[]): readonly string[] {
  const words = new Set([command, ...rest.flatMap(arg => [arg, arg.replace(/^-[^=]*=/, '')])])
  // What an alias stands for comes to the words while they are gone through.
  for (const word of words)
    for (const { name, value } of all)
      if (name === `alias.${word.toLowerCase()}`) for (const part of value.split(/[\s'"]+/)) words.add(part)
  const remotes = remotesIn(all)
  const named = [...words].filter(word => remotes.has(word) || ADDRESS.test(word))
  const ofOthers = SERVERS_OF_OTHERS[command]
  if (ofOthers && named.length === 0)
    return [...new Set(all.filter(({ name }) => ofOthers.test(name)).map(({ value }) => value))]
  const both = (named.length > 0 ? named : [...remotes]).flatMap(name =>
    [false, true].flatMap(isPush => addressesBehind(name, isPush, all)),
  )
  return [...new Set(both)]
}

/** Where commands that talk to something else than repositories are told to whom. */
const SERVERS_OF_OTHERS: Readonly<Record<string, RegExp>> = {
  'imap-send': /^imap\.(?:host|tunnel)$/,
  p4: /^git-p4\.port$/,
  'send-email': /^sendemail\.(?:.*\.)?(?:to|cc|bcc|smtpserver)$/s,
  svn: /^svn-remote\..*\.(?:push)?url$/s,
}

/** An address as git goes to it: settings can have its beginning stand for another one, and the longest counts. */
function inFull(url: string, rule: string, settings: readonly GitSetting[]): string {
  const [best] = settings
    .flatMap(({ name, value }) => {
      const isRule = name.startsWith('url.') && name.endsWith(`.${rule}`) && url.startsWith(value)
      return isRule ? [{ base: name.slice('url.'.length, -rule.length - 1), length: value.length }] : []
    })
    .sort((a, b) => b.length - a.length)
  return best ? best.base + url.slice(best.length) : url
}

async function branchOf(repository: Repository): Promise<string> {
  const head = await smallText(placeOf(repository, 'HEAD'))
  return /^ref: refs\/heads\/(.*)/.exec(head ?? '')?.[1] ?? ''
}

import { placeOf } from './entries.ts'
import { type GitLine, withoutLfs } from './gitLine.ts'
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
  return (named.length > 0 ? named : [usual]).flatMap(name => {
    const pushed = isPush ? values(`remote.${name}.pushurl`) : []
    if (pushed.length > 0) return pushed.map(url => inFull(url, 'insteadof', all))
    const urls = values(`remote.${name}.url`)
    if (urls.length === 0 && name === 'origin' && named.length === 0) return []
    return (urls.length > 0 ? urls : [name]).map(url => {
      const full = isPush ? inFull(url, 'pushinsteadof', all) : url
      return full === url ? inFull(url, 'insteadof', all) : full
    })
  })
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

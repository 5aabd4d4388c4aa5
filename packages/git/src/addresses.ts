import { placeOf } from './entries.ts'
import type { GitLine } from './gitLine.ts'
import type { Repository } from './Repository.ts'
import type { GitSetting } from './settings.ts'
import { smallText } from './smallText.ts'

/** The commands that talk to another repository, with their options whose value stands behind them. */
const TALKS: Readonly<Record<string, string>> = {
  clone:
    '-o --origin -b --branch -u --upload-pack --template --reference --reference-if-able --separate-git-dir --depth --shallow-since --shallow-exclude -j --jobs -c --config --filter --server-option --bundle-uri --revision',
  fetch:
    '--depth --deepen --shallow-since --shallow-exclude --upload-pack -j --jobs --refmap --negotiation-tip -o --server-option --filter',
  'ls-remote': '--upload-pack --exec -o --server-option --sort',
  pull: '--depth --deepen --shallow-since --shallow-exclude --upload-pack -j --jobs --refmap --negotiation-tip -o --server-option --filter -s --strategy -X --strategy-option',
  push: '-o --push-option --receive-pack --exec',
}

/** With whom a command talks, as it says itself or by all settings that git would use. */
export async function addressesOf(
  { command, rest }: GitLine,
  repository: Repository | undefined,
  all: readonly GitSetting[],
): Promise<readonly string[]> {
  const withValue = Object.hasOwn(TALKS, command) ? TALKS[command]?.split(' ') : undefined
  if (!withValue) return []
  const given = rest.map(arg => arg.replace(/^--repo=/, ''))
  const words = given.filter(
    (arg, index) => !arg.startsWith('-') && !withValue.includes(given[index - 1] ?? ''),
  )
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

import { systemPath } from '@velmora/ground'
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

/** With whom a command talks, as it says itself or as the repository is set up. */
export async function addressesOf(
  { command, rest }: GitLine,
  repository: Repository | undefined,
  settings: readonly GitSetting[],
): Promise<readonly string[]> {
  const withValue = Object.hasOwn(TALKS, command) ? TALKS[command]?.split(' ') : undefined
  if (!withValue) return []
  const given = rest.map(arg => arg.replace(/^--repo=/, ''))
  const words = given.filter(
    (arg, index) => !arg.startsWith('-') && !withValue.includes(given[index - 1] ?? ''),
  )
  const values = (name: string) => settings.filter(setting => setting.name === name).map(({ value }) => value)
  const remotes = settings.flatMap(({ name }) => /^remote\.(.*)\.url$/s.exec(name)?.[1] ?? [])
  const isToAll = rest.includes('--all') && command !== 'push'
  const named = isToAll || rest.includes('--multiple') ? [...new Set(remotes)] : words.slice(0, 1)
  const branch = named.length === 0 && repository ? await branchOf(repository) : ''
  const usual = [
    ...(command === 'push'
      ? [...values(`branch.${branch}.pushremote`), ...values('remote.pushdefault')]
      : []),
    ...values(`branch.${branch}.remote`),
    ...(remotes.length === 1 ? remotes : ['origin']),
  ]
  return (named.length > 0 ? named : usual.slice(0, 1)).flatMap(name => {
    const pushed = command === 'push' ? values(`remote.${name}.pushurl`) : []
    const urls = pushed.length > 0 ? pushed : values(`remote.${name}.url`)
    return urls.length > 0 ? urls : name === 'origin' && named.length === 0 ? [] : [name]
  })
}

async function branchOf({ own }: Repository): Promise<string> {
  const head = await smallText(systemPath().join(own, 'HEAD'))
  return /^ref: refs\/heads\/(.*)/.exec(head ?? '')?.[1] ?? ''
}

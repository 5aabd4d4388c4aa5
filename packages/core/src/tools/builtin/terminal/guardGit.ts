import { readdir } from 'node:fs/promises'
import {
  type GitSetting,
  gitEnvironment,
  hasOwnHooks,
  hasOwnWorktree,
  isExecutable,
  LIST_GIT_SETTINGS,
  ownGitPrograms,
  settingsToLook,
  systemPath,
} from '@velmora/ground'
import type { ApprovalDetail } from '../../../types/approval.ts'
import { gitLine, isLook } from './gitLine.ts'

type AskGit = (args: readonly string[]) => Promise<string | undefined>

interface GuardedGit {
  readonly args: readonly string[]
  readonly env: NodeJS.ProcessEnv
  /** What the repository has git run with this command, which the user has to know before agreeing. */
  readonly alsoRuns?: ApprovalDetail
  /** Where the files are, if the repository has them elsewhere. */
  readonly worktree?: string
}

/**
 * Keeps a repository from running programs of its own behind a harmless command. To a look they add nothing, so none
 * runs. A change needs them: without its filter a file would be committed unencrypted, and without its hook unchecked.
 * `ask` runs git in the command's folder and gives what it printed, or nothing when it failed. Gives nothing when git
 * can't tell what it would run.
 */
export async function guardGit(
  args: readonly string[],
  env: NodeJS.ProcessEnv,
  ask: AskGit,
): Promise<GuardedGit | undefined> {
  const line = gitLine(args)
  const { options, command, rest } = line
  // Such as "git --version".
  if (!command) return { args, env: gitEnvironment(env) }
  const listed = await ask([...options, ...LIST_GIT_SETTINGS])
  if (listed === undefined) return undefined
  const top = hasOwnWorktree(listed) && (await ask([...options, 'rev-parse', '--show-toplevel']))
  const place = top ? { worktree: withoutBreak(top) } : {}
  if (isLook(line)) {
    const looking = [...options, command, ...(TO_LOOK[command] ?? []), ...rest]
    return { ...place, args: looking, env: gitEnvironment(env, settingsToLook(listed)) }
  }
  const findHooks = [...options, 'rev-parse', '--path-format=absolute', '--git-path', 'hooks']
  const hooks = hasOwnHooks(listed) ? await hooksIn((await ask(findHooks)) ?? '') : []
  const programs = [
    ...ownGitPrograms(listed).filter(([name]) => mayUse(command, name)),
    ...(LOCAL.has(command) ? await filtersInside(options, ask) : []),
  ]
  const all = [
    ...hooks.filter(hook => mayRun(command, hook)).map(hook => `the repository's hook ${hook}`),
    ...programs.map(([name, value]) => `${value} (${name})`),
  ]
  const alsoRuns = { label: 'Also runs', value: [...new Set(all)].join('\n') }
  return { ...place, args, env: gitEnvironment(env), ...(all.length > 0 && { alsoRuns }) }
}

/** Repositories inside this one have settings of their own, by which git would look for changes in them. */
const OUTER = '--ignore-submodules=dirty'
const TO_LOOK: Readonly<Record<string, readonly string[]>> = {
  diff: ['--no-ext-diff', OUTER],
  status: [OUTER],
}

/** No more are asked about: a project with hundreds of others inside is nobody's download. */
const MAX_INSIDE = 50

/** Git looks for changes in the repositories inside this one, and uses the filters that each of them names. */
async function filtersInside(options: readonly string[], ask: AskGit): Promise<readonly GitSetting[]> {
  const staged = (await ask([...options, 'ls-files', '--stage', '-z'])) ?? ''
  const inside = staged.split('\0').filter(entry => entry.startsWith('160000 '))
  const lists = inside.slice(0, MAX_INSIDE).map(async entry => {
    const folder = entry.slice(entry.indexOf('\t') + 1)
    return ownGitPrograms((await ask([...options, '-C', folder, ...LIST_GIT_SETTINGS])) ?? '')
  })
  return (await Promise.all(lists)).flat().filter(([name]) => name.startsWith('filter.'))
}

/** Needs neither a server nor a hook, but for those that watch every change. */
const PLAIN = new Set(
  'add apply clean config help init mv notes reset restore rm stash tag branch'.split(' '),
)
const LOCAL = new Set([...PLAIN, ...'checkout cherry-pick commit merge rebase revert switch'.split(' ')])

function mayRun(command: string, hook: string): boolean {
  if (hook === 'post-index-change' || hook === 'reference-transaction') return true
  return command === 'push' ? hook === 'pre-push' : !PLAIN.has(command) && hook !== 'pre-push'
}

function mayUse(command: string, setting: string): boolean {
  if (setting.startsWith('alias.')) return setting === `alias.${command.toLowerCase()}`
  const isForServers = /^(?:core|credential|remote)\./.test(setting)
  return !isForServers || !LOCAL.has(command)
}

const HOOK =
  /^(?:(?:pre|post)-[a-z-]+|applypatch-msg|commit-msg|prepare-commit-msg|reference-transaction|push-to-checkout)$/

async function hooksIn(printed: string): Promise<readonly string[]> {
  const folder = withoutBreak(printed)
  const names = await readdir(folder).catch(() => [])
  const found = names.filter(name => HOOK.test(name)).sort()
  const run = await Promise.all(found.map(name => isExecutable(systemPath().join(folder, name))))
  return found.filter((_, index) => run[index])
}

function withoutBreak(printed: string): string {
  return printed.replace(/\r?\n$/, '')
}

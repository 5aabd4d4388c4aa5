// An unpacked download can name any program in the settings of its repository, and git would run it.

export type GitSetting = readonly [name: string, value: string]

/** What the functions below take as `listed` is what git prints for these arguments. */
export const LIST_GIT_SETTINGS = ['config', '--list', '--show-scope', '--null']

/** The settings by which the repository itself has git run programs. */
export function ownGitPrograms(listed: string): readonly GitSetting[] {
  return settingsIn(listed)
    .filter(({ isOwn, name, value }) => isOwn && value !== '' && RUNS_PROGRAM.test(name))
    .filter(({ name, value }) => !name.startsWith('submodule.') || value.startsWith('!'))
    .map(({ name, value }) => [name, value])
}

/** Whether the repository itself says in which folder the files are that git changes. */
export function hasOwnWorktree(listed: string): boolean {
  return settingsIn(listed).findLast(({ name }) => name === 'core.worktree')?.isOwn ?? false
}

/** Whether git runs hooks that lie in the repository, and not those that the user has for all. */
export function hasOwnHooks(listed: string): boolean {
  return settingsIn(listed).findLast(({ name }) => name === 'core.hookspath')?.isOwn ?? true
}

/**
 * Settings under which git looks at a repository and runs no program that this one names. What the repository sets
 * becomes what the user has under that name, usually nothing.
 */
export function settingsToLook(listed: string): readonly GitSetting[] {
  const all = settingsIn(listed)
  const own = all.filter(({ isOwn, name }) => isOwn && (RUNS_PROGRAM.test(name) || IS_NEEDED.test(name)))
  const users = (wanted: string) =>
    all.filter(({ isOwn, name }) => !isOwn && name === wanted).map(({ value }) => [wanted, value] as const)
  const names = new Set(['core.hookspath', ...own.map(({ name }) => name)])
  return [...names].flatMap(name => [
    [name, INSTEAD[name.slice(name.lastIndexOf('.') + 1)] ?? ''] as const,
    ...users(name),
  ])
}

/**
 * The environment for git, with settings that count before those of all files. It never runs what a repository names
 * as its file watcher. Nobody sees its editor, so every text is accepted as it is, and nobody answers its questions.
 */
export function gitEnvironment(
  { GIT_EDITOR, GIT_SEQUENCE_EDITOR, ...env }: NodeJS.ProcessEnv,
  settings: readonly GitSetting[] = [],
): NodeJS.ProcessEnv {
  const first = Number(env.GIT_CONFIG_COUNT) || 0
  const all = [...ALWAYS, ...settings]
  const numbered = all.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${first + index}`, name],
    [`GIT_CONFIG_VALUE_${first + index}`, value],
  ])
  return {
    ...env,
    GIT_PAGER: 'cat',
    GIT_TERMINAL_PROMPT: '0',
    GIT_CONFIG_COUNT: String(first + all.length),
    ...Object.fromEntries(numbered),
  }
}

const ALWAYS: readonly GitSetting[] = [
  ['core.fsmonitor', 'false'],
  ['core.editor', ':'],
  ['sequence.editor', ':'],
  // An address of this kind is a command.
  ['protocol.ext.allow', 'never'],
]

/** Of the programs that git can be told to run, those that its users can't see in the command itself. */
const RUNS_PROGRAM = new RegExp(
  `^(?:${[
    'alias\\..*',
    'core\\.(?:alternaterefscommand|askpass|gitproxy|sshcommand)',
    'credential\\.(?:.*\\.)?helper',
    'diff\\.(?:external|.*\\.(?:command|textconv))',
    '(?:browser|difftool|guitool|man|mergetool)\\..*\\.cmd',
    'filter\\..*\\.(?:clean|process|smudge)',
    'gpg\\.(?:.*\\.)?(?:program|defaultkeycommand)',
    'hook\\..*\\.command',
    'interactive\\.difffilter',
    'merge\\..*\\.driver',
    'remote\\..*\\.(?:receivepack|uploadpack|vcs)',
    'sendemail\\..*(?:cmd|smtpserver)',
    'submodule\\..*\\.update',
    'tar\\..*\\.command',
    'trailer\\..*\\.(?:cmd|command)',
  ].join('|')})$`,
)

/** Without its filter a file can't be read then, and a look fails. */
const IS_NEEDED = /^filter\..*\.required$/

/** What does the least where an empty setting isn't taken for none, by the last part of the name. */
const INSTEAD: Readonly<Record<string, string>> = {
  hookspath: '/dev/null',
  receivepack: 'git-receive-pack',
  required: 'false',
  sshcommand: 'ssh',
  textconv: 'cat',
  uploadpack: 'git-upload-pack',
}

interface ListedSetting {
  /** Of the repository, and not of the user or the system. */
  readonly isOwn: boolean
  readonly name: string
  readonly value: string
}

function settingsIn(listed: string): readonly ListedSetting[] {
  const parts = listed.split('\0')
  const settings: ListedSetting[] = []
  for (let at = 0; at + 1 < parts.length; at += 2) {
    const [scope, entry = ''] = parts.slice(at, at + 2)
    const [name = '', ...value] = entry.split('\n')
    settings.push({ isOwn: scope === 'local' || scope === 'worktree', name, value: value.join('\n') })
  }
  return settings
}

import { scrubEnv } from '@velmora/ground'
import type { GitLine } from './gitLine.ts'
import type { GitSetting } from './settings.ts'

/**
 * The application's environment for git, without whatever would lead it to another repository. The user's settings
 * stay where the user has them.
 */
export function gitEnvironment(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const kept = Object.entries(source).filter(([name]) => !/^GIT_/i.test(name) || OF_USER.test(name))
  // Nobody sees its pager, and nobody answers its questions.
  return { ...Object.fromEntries(kept), GIT_PAGER: 'cat', GIT_TERMINAL_PROMPT: '0' }
}

const OF_USER =
  /^GIT_(?:CONFIG_(?:GLOBAL|SYSTEM|NOSYSTEM)|(?:AUTHOR|COMMITTER)_(?:NAME|EMAIL|DATE)|ASKPASS|SSH|SSH_COMMAND|SSH_VARIANT|SSL_\w+)$/i

/**
 * The environment for a git that an agent starts: without secrets, as for every other program, but with what git needs
 * to sign in as the user does elsewhere. Keys lie in an agent of their own and passwords in a keyring, and both may open
 * a window to ask.
 */
export function agentsGitEnvironment(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const needed = Object.entries(source).filter(([name]) => OF_USER.test(name) || SIGNS_IN.test(name))
  return { ...scrubEnv(source), ...Object.fromEntries(needed) }
}

const SIGNS_IN = /^(?:SSH_AUTH_SOCK|DBUS_SESSION_BUS_ADDRESS|XAUTHORITY)$/i

/** Git then asks no server for what is missing. */
export function environmentToLook(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { ...gitEnvironment(source), GIT_NO_LAZY_FETCH: '1', GIT_ALLOW_PROTOCOL: 'none' }
}

/** What a repository could have git start or open while it only looks, or even before. */
export const SWITCHED_OFF: readonly GitSetting[] = [
  { name: 'core.fsmonitor', value: 'false' },
  // It would write parts of its index into the repository.
  { name: 'core.splitindex', value: 'false' },
  // Repositories inside have settings of their own, by which git would look for changes in them.
  { name: 'diff.submodule', value: 'short' },
  { name: 'log.showsignature', value: 'false' },
  { name: 'status.submodulesummary', value: 'false' },
  { name: 'submodule.recurse', value: 'false' },
]

/** For a command that may change something. */
export function environmentToChange(
  source: NodeJS.ProcessEnv,
  { command }: GitLine,
  settings: readonly GitSetting[],
): NodeJS.ProcessEnv {
  const env = gitEnvironment(source)
  // It would show the settings as if they were the user's own.
  if (command === 'config') return { ...env, GIT_EDITOR: ':' }
  const isOpen = ({ name }: GitSetting) => !settings.some(setting => setting.name === name)
  return withSettings(env, [...TO_CHANGE, ...UNLESS_SET.filter(isOpen)])
}

/** The settings count before those of all files. */
export function withSettings(env: NodeJS.ProcessEnv, settings: readonly GitSetting[]): NodeJS.ProcessEnv {
  const numbered = settings.flatMap(({ name, value }, index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ])
  return { ...env, GIT_CONFIG_COUNT: String(settings.length), ...Object.fromEntries(numbered) }
}

const TO_CHANGE: readonly GitSetting[] = [
  // It would go on running when the command is done.
  { name: 'core.fsmonitor', value: 'false' },
  // Nobody sees its editor, so every text is accepted as it is.
  { name: 'core.editor', value: ':' },
  { name: 'sequence.editor', value: ':' },
]

/** So that git does what is usual, where it would only tell what to set or type. */
const UNLESS_SET: readonly GitSetting[] = [
  // Names of files are written as they are.
  { name: 'core.quotepath', value: 'false' },
  // What others have done meanwhile is merged.
  { name: 'pull.rebase', value: 'false' },
  // A new branch goes to the server under its own name.
  { name: 'push.autosetupremote', value: 'true' },
]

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

/** For a command that may change something. The settings count before those of all files. */
export function environmentToChange(
  source: NodeJS.ProcessEnv,
  { command }: GitLine,
  settings: readonly GitSetting[],
): NodeJS.ProcessEnv {
  // It would show the settings as if they were the user's own.
  if (command === 'config') return { ...gitEnvironment(source), GIT_EDITOR: ':' }
  const isOpen = ([name]: GivenSetting) => !settings.some(setting => setting.name === name)
  const given = [...TO_CHANGE, ...UNLESS_SET.filter(isOpen)]
  const numbered = given.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ])
  return {
    ...gitEnvironment(source),
    GIT_CONFIG_COUNT: String(given.length),
    ...Object.fromEntries(numbered),
  }
}

type GivenSetting = readonly [name: string, value: string]

const TO_CHANGE: readonly GivenSetting[] = [
  // It would go on running when the command is done.
  ['core.fsmonitor', 'false'],
  // Nobody sees its editor, so every text is accepted as it is.
  ['core.editor', ':'],
  ['sequence.editor', ':'],
]

/** So that git does what is usual, where it would only tell what to set or type. */
const UNLESS_SET: readonly GivenSetting[] = [
  // Names of files are written as they are.
  ['core.quotepath', 'false'],
  // What others have done meanwhile is merged.
  ['pull.rebase', 'false'],
  // A new branch goes to the server under its own name.
  ['push.autosetupremote', 'true'],
]

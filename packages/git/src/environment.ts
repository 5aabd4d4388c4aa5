import { scrubEnv } from '@velmora/ground'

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
export function environmentToChange(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const numbered = TO_CHANGE.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ])
  return {
    ...gitEnvironment(source),
    GIT_CONFIG_COUNT: String(TO_CHANGE.length),
    ...Object.fromEntries(numbered),
  }
}

const TO_CHANGE = [
  // It would go on running when the command is done.
  ['core.fsmonitor', 'false'],
  // Nobody sees its editor, so every text is accepted as it is.
  ['core.editor', ':'],
  ['sequence.editor', ':'],
]

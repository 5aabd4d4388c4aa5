const OWN_NAME = /^(?:ANTHROPIC|VELMORA)_/i
const SECRET_NAME = /KEY|TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIAL|AUTH|SESSION|COOKIE|PRIVATE/i

/** The environment for other programs: without this application's variables and without secrets. */
export function scrubEnv(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return without(sessionEnv(source), SECRET_NAME)
}

/**
 * The environment for programs that belong to the user's session, such as a browser: they can't do without variables
 * like XAUTHORITY, but need none of this application's.
 */
export function sessionEnv(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return without(source, OWN_NAME)
}

function without(source: NodeJS.ProcessEnv, names: RegExp): NodeJS.ProcessEnv {
  return Object.fromEntries(
    Object.entries(source).filter(([name, value]) => value !== undefined && !names.test(name)),
  )
}

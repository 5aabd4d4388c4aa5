const OWN_NAME = /^(?:ANTHROPIC|VELMORA)_/i
const SECRET_NAME = /KEY|TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIAL|AUTH|SESSION|COOKIE|PRIVATE/i

/** The environment for other programs: without this application's variables and without secrets. */
export function scrubEnv(source: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(
    Object.entries(source).filter(
      ([name, value]) => value !== undefined && !OWN_NAME.test(name) && !SECRET_NAME.test(name),
    ),
  )
}

import { resolve } from 'node:path'

/** The file for the result of a self-check, or null when this is an ordinary start. */
export function smokeTarget(argv: readonly string[], env: NodeJS.ProcessEnv): string | null {
  const flag = argv.indexOf('--smoke')
  const given = flag === -1 ? undefined : argv[flag + 1]
  const file = given && !given.startsWith('--') ? given : env.VELMORA_SMOKE?.trim()
  return file ? resolve(file) : null
}

import { accessSync, constants } from 'node:fs'

/** An address of a socket has room for about a hundred characters, and the browser adds over forty. */
const LONGEST_FOLDER = 60

/**
 * The browser makes a socket in the folder for temporary files, and ends when it can't. A terminal may still name a
 * folder that is gone, or another user's; without that name the browser takes the system's own.
 */
export function browserEnv(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { TMPDIR = '', ...others } = env
  return isUsable(TMPDIR) ? env : others
}

function isUsable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return Buffer.byteLength(folder) <= LONGEST_FOLDER
  } catch {
    return false
  }
}

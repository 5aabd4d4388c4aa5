import { mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomic } from '@velmora/ground'
import { setPreferences } from './setPreferences.ts'

/**
 * Most sites keep a sign-in in a cookie that ends with the browser's session, so each start goes on with the last one.
 * Set as a preference instead, Windows' browsers would take it for tampering.
 */
const KEEP_SESSION = '--restore-last-session'

/** Nobody could keep back what they send. Sites do without them, as most phones have none. */
const NO_SHARED_WORKERS = '--disable-shared-workers'

/** Else the window in which the user signs in warns them of the settings that it was started with. */
const NO_WARNING = '--test-type'

/** In bytes. Else some keep more than a gigabyte. */
const SMALL_CACHE = `--disk-cache-size=${200 * 1024 ** 2}`

const ARGS = [KEEP_SESSION, NO_SHARED_WORKERS, NO_WARNING, SMALL_CACHE]
const LAUNCH = { browser: { launchOptions: { args: ARGS } } }

/**
 * A page may have the browser load other addresses ahead, where nobody could keep them back: "/items/7/delete" is done by that.
 * In the browser's own settings, 2 stands for never.
 */
const NOTHING_AHEAD = { network_prediction_options: 2 }

/** Where the browser notes its tabs, in the clear and sealed. */
const TAB_FOLDERS = ['Sessions', 'Sessions_Encrypted']

/** The automation server's settings that it takes only from a file. */
export function launchFile(profileDir: string): string {
  return join(profileDir, 'automation.json')
}

/** Before the browser starts: lets it keep the user signed in, and no page open. */
export async function prepareProfile(profileDir: string): Promise<void> {
  await mkdir(join(profileDir, 'Default'), { recursive: true })
  await writeFileAtomic(launchFile(profileDir), JSON.stringify(LAUNCH))
  await setPreferences(profileDir, { net: NOTHING_AHEAD })
  await Promise.all(TAB_FOLDERS.map(name => blockFolder(join(profileDir, 'Default', name))))
}

/** Where a file has its name, no folder can be made. */
async function blockFolder(path: string): Promise<void> {
  const known = await stat(path).catch(() => undefined)
  if (known?.isFile()) return
  // An earlier browser may just be ending.
  await rm(path, { recursive: true, force: true, maxRetries: 5 })
  await writeFileAtomic(path, '')
}

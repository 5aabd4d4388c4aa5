import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { messageOf, parseRecord } from '@velmora/ground'

/** The browser must keep nothing that is typed into Velmora, such as keys and PINs. */
const PREFERENCES = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { custom_chrome_frame: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

/** Lays out a profile that has never been used; the browser keeps its preferences from then on. */
export function prepareProfile(folder: string): void {
  dropOldLock(join(folder, 'SingletonLock'))
  const file = join(folder, 'Default', 'Preferences')
  if (isWhole(file)) return
  try {
    mkdirSync(join(folder, 'Default'), { recursive: true })
    writeFileSync(file, JSON.stringify(PREFERENCES))
  } catch (error) {
    throw new Error(
      `Velmora cannot write into the folder ${folder} (${messageOf(error)}). Let it write there, then start Velmora again.`,
      { cause: error },
    )
  }
}

/** In place of a file that a power cut has damaged, the browser would put its own preferences, which keep everything. */
function isWhole(file: string): boolean {
  try {
    return parseRecord(readFileSync(file, 'utf8')) !== undefined
  } catch {
    return false
  }
}

/**
 * A power cut leaves the browser's lock behind. If the computer has another name by then, the browser believes that
 * another computer uses the profile, and doesn't start.
 */
function dropOldLock(file: string): void {
  try {
    if (!readlinkSync(file).startsWith(`${hostname()}-`)) rmSync(file)
  } catch {
    // There is none.
  }
}

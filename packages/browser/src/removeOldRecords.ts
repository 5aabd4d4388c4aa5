import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

const MONTH_MS = 30 * 86_400_000

/** As the automation server names them: "page-2026-12-30T13-54-55-123Z.png". */
const SCREENSHOT = /^(?:page|element)-[\d-]+T[\d-]+Z\.(?:png|jpeg)$/
const CONSOLE_LOG = /^console-[\d-]+T[\d-]+Z\.log$/

/**
 * Removes what the browser recorded for itself: the console of pages that are closed, and the pictures of steps that
 * were taken more than a month ago. What was downloaded or saved for the user stays for good.
 */
export async function removeOldRecords(outputDir: string): Promise<void> {
  for (const name of await readdir(outputDir)) {
    const file = join(outputDir, name)
    try {
      if (CONSOLE_LOG.test(name) || (SCREENSHOT.test(name) && (await isOld(file)))) await rm(file)
    } catch {
      // The next start tries again.
    }
  }
}

async function isOld(file: string): Promise<boolean> {
  const { mtimeMs } = await stat(file)
  return Date.now() - mtimeMs > MONTH_MS
}

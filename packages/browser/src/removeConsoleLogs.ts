import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** As the automation server names them: "console-2026-12-30T13-54-55-123Z.log". */
const CONSOLE_LOG = /^console-[\d-]+T[\d-]+Z\.log$/

/**
 * Removes what the automation server noted of pages that are closed. Pictures stay, because their tasks show them, and
 * so does whatever was downloaded or saved for the user.
 */
export async function removeConsoleLogs(outputDir: string): Promise<void> {
  const logs = (await readdir(outputDir)).filter(name => CONSOLE_LOG.test(name))
  // The next start tries again.
  await Promise.all(logs.map(name => rm(join(outputDir, name)).catch(() => {})))
}

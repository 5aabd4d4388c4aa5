import { rmSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'

/** Removes a folder in which a program that is just ending may still be writing. */
export async function removeFolder(path: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      rmSync(path, { recursive: true, force: true })
      return
    } catch (error) {
      if (tries === 50) throw error
      await delay(100)
    }
  }
}

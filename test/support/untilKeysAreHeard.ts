import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, vi } from 'vitest'
import type { Desktop } from './desktop.ts'
import { PATIENCE } from './patience.ts'

const HEARD = `addEventListener('keydown', () => { document.heard = true }), document.heard && document.title`

/**
 * Waits until the page with this title hears keys: those that follow its window too closely are lost. It gets some that
 * do nothing. `run` runs a script in the page that was opened last.
 */
export async function untilKeysAreHeard(
  { env }: Desktop,
  title: string | RegExp,
  run: (script: string) => Promise<unknown>,
  patience = PATIENCE,
): Promise<void> {
  await vi.waitFor(async () => {
    await promisify(execFile)('xdotool', ['key', 'Shift_L'], { env })
    expect(await run(HEARD)).toMatch(title)
  }, patience)
}

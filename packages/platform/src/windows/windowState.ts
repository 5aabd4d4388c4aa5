import { setTimeout } from 'node:timers/promises'
import type { Target } from '../browser/Browser.ts'
import type { WindowBounds } from '../browser/protocol.ts'

export async function setBounds(target: Target, bounds: WindowBounds): Promise<void> {
  const { windowId } = await target.send('Browser.getWindowForTarget', {})
  await target.send('Browser.setWindowBounds', { windowId, bounds })
}

export async function minimise(target: Target): Promise<void> {
  await setBounds(target, { windowState: 'minimized' })
  await untilMinimised(target, true)
}

/** Asked of a window that isn't minimised, it would end that it is maximised. */
export async function bringBack(target: Target): Promise<void> {
  if (await isMinimised(target)) await setBounds(target, { windowState: 'normal' })
}

/** The window manager tells the browser a moment later, and until then the browser goes by the old state. */
export async function untilMinimised(target: Target, minimised: boolean): Promise<void> {
  for (let looks = 0; looks < 100; looks++) {
    if ((await isMinimised(target)) === minimised) return
    await setTimeout(10)
  }
}

async function isMinimised(target: Target): Promise<boolean> {
  const { bounds } = await target.send('Browser.getWindowForTarget', {})
  return bounds.windowState === 'minimized'
}

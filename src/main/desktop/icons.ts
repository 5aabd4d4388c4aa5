import type { PixelImage } from '@velmora/platform'
import { appMark, overlayMark, paint, render, type TrayState, trayMark } from './iconArt.ts'

/** The tray's sizes on screens of scale 1, 1.25, 1.5 and 2. */
const TRAY_SIZES = [16, 20, 24, 32]

const trayIcons = new Map<TrayState, readonly PixelImage[]>()

export function trayIcon(state: TrayState): readonly PixelImage[] {
  const known = trayIcons.get(state)
  if (known) return known
  const drawn = TRAY_SIZES.map(size => ({ size, rgba: paint(size, trayMark(size, state)) }))
  trayIcons.set(state, drawn)
  return drawn
}

/** For windows and notifications. */
export const appIcon = once(() => render(256, appMark(256)))

/** For the taskbar, at twice its usual size so that it stays sharp. */
export const attentionOverlay = once(() => render(32, overlayMark(32)))

function once<T>(draw: () => T): () => T {
  let drawn: T | undefined
  return () => {
    drawn ??= draw()
    return drawn
  }
}

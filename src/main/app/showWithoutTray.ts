import type { Off, TrayFacility } from '@velmora/platform'

/** A desktop that has just started may take this long to show its tray. */
const TRAY_TIMEOUT_MS = 20_000

/** Started at login, Velmora has no window. Where no tray icon leads to one either, it shows itself. */
export function showWithoutTray(tray: Pick<TrayFacility, 'supported'>, showWindow: () => void): Off {
  const timer = setTimeout(() => {
    if (!tray.supported()) showWindow()
  }, TRAY_TIMEOUT_MS)
  return () => clearTimeout(timer)
}

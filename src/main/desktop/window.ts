import { readFileSync } from 'node:fs'
import type { SettingsTable } from '@velmora/ground'
import type { AppWindow, Platform } from '@velmora/platform'
import type { AppPaths } from '../start/paths.ts'

const TITLE_BAR_HEIGHT = 40

const COLOURS = {
  light: { background: '#ffffff', caption: { colour: '#ffffff', symbols: '#3b3b3a' } },
  dark: { background: '#0c0c0c', caption: { colour: '#0c0c0c', symbols: '#c4c4c2' } },
} as const

const ZOOM = 'desktop.zoom'
const ZOOM_STEP = 0.5
const MAX_ZOOM = 4
const MIN_ZOOM = -3

/** The one main window, neither shown nor loaded. It follows the system's light or dark theme. */
export function createMainWindow(
  { createWindow, host, theme }: Pick<Platform, 'createWindow' | 'host' | 'theme'>,
  { bridgeScript }: Pick<AppPaths, 'bridgeScript'>,
  icon: () => Uint8Array,
  settings: SettingsTable,
): AppWindow {
  const colours = () => COLOURS[theme.dark() ? 'dark' : 'light']
  const window = createWindow({
    title: 'Velmora',
    width: 1200,
    height: 800,
    minWidth: 880,
    minHeight: 600,
    icon,
    background: colours().background,
    bridgeScript: readFileSync(bridgeScript, 'utf8'),
    devTools: !host.installed,
    spellCheck: true,
    frame: 'overlay',
    caption: { ...colours().caption, height: TITLE_BAR_HEIGHT },
  })
  const off = theme.onChange(() => {
    window.setBackground(colours().background)
    window.setCaption(colours().caption)
  })
  window.on('closed', off)
  const { page } = window
  page.claimKeys(['=', '+', '-', '0'], key => {
    page.setZoom(nextZoom(page.zoom(), key))
    settings.setSetting(ZOOM, page.zoom())
  })
  // Only then it is known how sharp the screen is.
  const offLoaded = page.on('loaded', () => {
    offLoaded()
    const level = settings.getSetting(ZOOM)
    if (typeof level === 'number' && level !== 0) page.setZoom(level)
  })
  return window
}

export function nextZoom(level: number, key: string): number {
  if (key === '0') return 0
  return key === '-' ? Math.max(MIN_ZOOM, level - ZOOM_STEP) : Math.min(MAX_ZOOM, level + ZOOM_STEP)
}

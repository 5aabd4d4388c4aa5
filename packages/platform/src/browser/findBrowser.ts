import { accessSync, constants, realpathSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const LINUX_NAMES = [
  'chromium',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'chromium-browser',
]
/** A program from there can't reach hidden folders, such as the one with the window's profile. */
const SNAPS = '/snap/'
const MAC_NAMES = ['Google Chrome', 'Microsoft Edge', 'Chromium']
const WINDOWS_PATHS = [
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
]

/** The program that draws the windows: the one that VELMORA_BROWSER names, else the first that is installed. */
export function findBrowser(env: NodeJS.ProcessEnv, platform = process.platform): string {
  const chosen = env.VELMORA_BROWSER?.trim()
  const installed = (chosen ? [chosen] : candidates(env, platform)).filter(isProgram)
  const found = installed.find(program => !isPassedOver(program)) ?? installed[0]
  if (found) return found
  throw new Error(
    chosen
      ? `The browser ${chosen} cannot be started. Correct VELMORA_BROWSER, or unset it.`
      : 'Velmora needs Chromium, Google Chrome or Microsoft Edge to show its window. Install one of them, then start Velmora again.',
  )
}

/** Programs that Velmora can't use, wherever it looks for a browser. */
const passedOver = new Set<string>()

function isPassedOver(program: string): boolean {
  return passedOver.has(realpathSync(program))
}

/** Takes the next installed browser from now on. Without one, all may be tried again, and the answer is false. */
export function passOver(program: string, env: NodeJS.ProcessEnv): boolean {
  passedOver.add(realpathSync(program))
  if (!isPassedOver(findBrowser(env))) return true
  passedOver.clear()
  return false
}

function candidates(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string[] {
  if (platform === 'darwin') return MAC_NAMES.map(name => `/Applications/${name}.app/Contents/MacOS/${name}`)
  if (platform === 'win32') {
    const folders = [env['ProgramFiles(x86)'], env.ProgramFiles, env.LOCALAPPDATA]
    return WINDOWS_PATHS.flatMap(path => folders.flatMap(folder => (folder ? [join(folder, path)] : [])))
  }
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const paths = LINUX_NAMES.flatMap(name => folders.map(folder => join(folder, name)))
  return paths.sort((a, b) => Number(a.startsWith(SNAPS)) - Number(b.startsWith(SNAPS)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

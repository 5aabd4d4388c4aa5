import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'

const WINDOWS = [
  'Microsoft\\Edge',
  'Microsoft\\Edge Beta',
  'Microsoft\\Edge Dev',
  'Microsoft\\Edge SxS',
  'Google\\Chrome',
  'Google\\Chrome Beta',
  'Google\\Chrome Dev',
  'Google\\Chrome SxS',
  'Chromium',
  'BraveSoftware\\Brave-Browser',
  'Vivaldi',
]
const MAC = ['Google/Chrome', 'Microsoft Edge', 'Chromium', 'BraveSoftware/Brave-Browser', 'Vivaldi']
const LINUX = ['google-chrome', 'microsoft-edge', 'chromium', 'BraveSoftware/Brave-Browser', 'vivaldi']

/** Where the browsers that the user works with keep their profiles, with all that those are signed in to. */
export function everydayProfileRoots(
  platform: NodeJS.Platform = process.platform,
  home = homedir(),
  env: NodeJS.ProcessEnv = process.env,
): readonly string[] {
  if (platform === 'win32') {
    const local = env.LOCALAPPDATA || win32.join(home, 'AppData\\Local')
    const roaming = env.APPDATA || win32.join(home, 'AppData\\Roaming')
    return [
      ...WINDOWS.map(browser => win32.join(local, browser, 'User Data')),
      win32.join(roaming, 'Opera Software'),
    ]
  }
  if (platform === 'darwin') return MAC.map(name => posix.join(home, 'Library/Application Support', name))
  return LINUX.map(name => posix.join(home, '.config', name))
}

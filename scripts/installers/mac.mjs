import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { run } from '../commands.mjs'
import { makeApplication, updateSource, version, write } from './application.mjs'
import { macIcon } from './icons.mjs'

/**
 * Starts Velmora and ends, since macOS starts nothing twice that still runs: so each further double click reaches the
 * running one, which shows its window.
 */
const START = `#!/bin/sh
here=$(cd "$(dirname "$0")" && pwd)
cd "$HOME"
set -m 2>/dev/null
"$here/node" "$here/../Resources/dist/main/main.js" "$@" </dev/null >/dev/null 2>&1 &
`

const ABOUT = {
  CFBundleIdentifier: 'com.velmora.desktop',
  CFBundleName: 'Velmora',
  CFBundleDisplayName: 'Velmora',
  CFBundleExecutable: 'Velmora',
  CFBundleIconFile: 'velmora',
  CFBundlePackageType: 'APPL',
  CFBundleInfoDictionaryVersion: '6.0',
  CFBundleShortVersionString: version,
  CFBundleVersion: version,
  LSMinimumSystemVersion: '13.5',
  VelmoraUpdateSource: updateSource,
}

const PROPERTIES = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
${Object.entries(ABOUT)
  .map(([name, value]) => `<key>${name}</key><string>${value}</string>`)
  .join('\n')}
<key>LSArchitecturePriority</key><array><string>arm64</string></array>
<key>LSUIElement</key><true/>
</dict>
</plist>
`

/** Node.js brings one more, for debuggers, with which Apple notarises nothing. */
const RIGHTS = fileURLToPath(new URL('entitlements.plist', import.meta.url))

/** The application for Apple's processors, as an archive that a double click unpacks. The level is that of `zip`. */
export async function makeMacArchive(work, out, { sign = () => {}, level = 9 } = {}) {
  const contents = join(work, 'Velmora.app/Contents')
  makeApplication(join(contents, 'Resources'), 'darwin-arm64', join(contents, 'MacOS/node'))
  write(join(contents, 'MacOS/Velmora'), START, 0o755)
  write(join(contents, 'Info.plist'), PROPERTIES)
  write(join(contents, 'Resources/velmora.icns'), await macIcon())
  const native = readdirSync(contents, { recursive: true }).filter(name => /\.node$|macos-trash$/.test(name))
  for (const part of [...native, 'MacOS/node', '..']) sign(join(contents, part), RIGHTS)
  const archive = join(out, `Velmora-${version}-mac.zip`)
  // The signature of a script stands beside it, which only the Mac's own program packs.
  if (process.platform === 'darwin')
    run('ditto', ['-c', '-k', '--sequesterRsrc', '--keepParent', 'Velmora.app', archive], { cwd: work })
  else run('zip', ['-q', '-r', '-y', `-${level}`, '-X', archive, 'Velmora.app'], { cwd: work })
  return [archive]
}

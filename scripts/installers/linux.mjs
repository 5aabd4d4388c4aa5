import { mkdirSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { run } from '../commands.mjs'
import { description, kilobytesIn, makeApplication, version, write } from './application.mjs'
import { icon } from './icons.mjs'

/** Links may lead to it. */
const START = `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
exec "$here/node" "$here/dist/main/main.js" "$@"
`

const MENU_ENTRY = `[Desktop Entry]
Type=Application
Name=Velmora
Comment=${description}
Exec=velmora
Icon=velmora
Categories=Utility;
StartupWMClass=Velmora
`

/** Some systems have no package of a browser, but the browser. Velmora says which one it needs where none is there. */
const aboutPackage = kilobytes => `Package: velmora
Version: ${version.replace('-', '~')}
Architecture: amd64
Maintainer: Velmora
Installed-Size: ${kilobytes}
Depends: libc6 (>= 2.28), libstdc++6
Recommends: chromium | google-chrome-stable | microsoft-edge-stable, git, xdg-utils
Section: utils
Priority: optional
Description: ${description}
`

/** What runs still needs files that go now. It ends in order, and its tasks go on when it is opened again. */
const BEFORE_REMOVAL = `#!/bin/sh
if start-stop-daemon --stop --quiet --retry TERM/30/KILL/5 --exec /opt/velmora/node; then
  echo "Velmora was open and has been closed."
fi
`

/** A Debian package, and an archive that needs no installation. The level is that of `xz`. */
export async function makeLinuxPackages(work, out, { level = 6 } = {}) {
  const archive = join(out, `Velmora-${version}-linux-x64.tar.xz`)
  const folder = join(work, 'velmora')
  makeApplication(folder, 'linux-x64', join(folder, 'node'))
  run('strip', ['--strip-unneeded', join(folder, 'node')])
  write(join(folder, 'velmora'), START, 0o755)
  run('tar', ['-c', '--owner=0', '--group=0', '-I', `xz -T0 -${level}`, '-f', archive, '-C', work, 'velmora'])

  const tree = join(work, 'debian')
  for (const place of ['opt', 'usr/bin']) mkdirSync(join(tree, place), { recursive: true })
  renameSync(folder, join(tree, 'opt/velmora'))
  symlinkSync('/opt/velmora/velmora', join(tree, 'usr/bin/velmora'))
  write(join(tree, 'usr/share/applications/velmora.desktop'), MENU_ENTRY)
  for (const size of [48, 128, 256])
    write(join(tree, `usr/share/icons/hicolor/${size}x${size}/apps/velmora.png`), icon(size))
  write(join(tree, 'DEBIAN/control'), aboutPackage(kilobytesIn(tree)))
  write(join(tree, 'DEBIAN/prerm'), BEFORE_REMOVAL, 0o755)
  const debian = join(out, `velmora_${version}_amd64.deb`)
  run('dpkg-deb', ['--build', '--root-owner-group', '-Zxz', `-z${level}`, tree, debian], {
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  return [archive, debian]
}

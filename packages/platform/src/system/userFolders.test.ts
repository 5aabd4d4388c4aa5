import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { userFolders } from './userFolders.ts'

test('finds the folders where the desktop says that they are, and else under their English names', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-folders-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const env = { XDG_CONFIG_HOME: folder }
  const inHome = (name: string) => join(homedir(), name)
  const paths = () => userFolders(env).map(({ path }) => path)
  expect(paths()).toEqual(['Desktop', 'Documents', 'Downloads', 'Pictures', 'Music', 'Videos'].map(inHome))
  writeFileSync(
    join(folder, 'user-dirs.dirs'),
    `# A comment
XDG_DESKTOP_DIR="$HOME/"
XDG_DOCUMENTS_DIR="/data/Jörg \\"Jo\\" \\$1"
XDG_DOWNLOAD_DIR="$HOME/Téléchargements"
XDG_PICTURES_DIR="$HOMEWARD/Pictures"
#XDG_MUSIC_DIR="$HOME/Musique"
`,
  )
  expect(paths()).toEqual([
    inHome('/'),
    '/data/Jörg "Jo" $1',
    inHome('Téléchargements'),
    inHome('Pictures'),
    inHome('Music'),
    inHome('Videos'),
  ])
})

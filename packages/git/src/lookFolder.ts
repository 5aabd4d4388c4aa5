import { copyFile, cp, mkdir, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { ifPresent, isWindows, systemPath } from '@velmora/ground'
import { type Place, placesWith } from './entries.ts'
import { SWITCHED_OFF } from './environment.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import { makeLinkFolder, removeLinkFolder } from './linkFolder.ts'
import type { Repository } from './Repository.ts'
import { type Git, type GitSetting, settingsText, stampOf } from './settings.ts'
import { settingsOf } from './settingsOf.ts'

interface LookFolder {
  readonly stamp: string
  readonly folder: Promise<string>
  /** A look that began before may still use it. */
  readonly before?: Promise<string> | undefined
}

const DAY_MS = 86_400_000
const known = new Map<string, LookFolder>()
/** Those without links, which show the repository as it was. */
const copies = new Set<string>()

/**
 * A folder through which git sees the versions of a repository, but none of its hooks, and of its settings only those
 * that a look needs. It is made once, and anew after a change there.
 */
export async function lookFolderOf(repository: Repository, git: Git): Promise<string> {
  const { own } = repository
  const links = await Promise.all(placesWith(repository, 'versions').map(linkTo))
  const stamps = await Promise.all(placesWith(repository, 'settings').map(({ place }) => stampOf(place)))
  // Some systems clear away temporary files that have grown old.
  const stamp = [...stamps, ...links.map(link => link?.stamp), Math.floor(Date.now() / DAY_MS)].join('\n')
  const present = known.get(own)
  if (present?.stamp === stamp && (await isThere(present))) return present.folder
  void present?.before?.then(remove, () => {})
  const folder = make(
    links.filter(link => link !== undefined),
    settingsOf(repository, git),
  )
  known.set(own, { stamp, folder, before: present?.folder })
  folder.catch(() => known.delete(own))
  return folder
}

function remove(folder: string): void {
  copies.delete(folder)
  removeLinkFolder(folder)
}

async function isThere(known: LookFolder): Promise<boolean> {
  const folder = await known.folder
  return !copies.has(folder) && (await stampOf(systemPath().join(folder, 'config'))) !== undefined
}

interface Link {
  readonly name: string
  readonly target: string
  readonly isFolder: boolean
  readonly stamp: string
}

async function linkTo({ name, place: target }: Place): Promise<Link | undefined> {
  const status = await ifPresent(stat(target))
  if (!status) return undefined
  const isFolder = status.isDirectory()
  // Windows lets only administrators link to files, so there they are copied.
  const content = isWindows() && !isFolder ? await stampOf(target) : ''
  return { name, target, isFolder, stamp: `${name} ${content}` }
}

async function make(links: readonly Link[], read: Promise<readonly GitSetting[]>): Promise<string> {
  const { join } = systemPath()
  const settings = await read
  const folder = await makeLinkFolder()
  for (const { name, target, isFolder } of links) {
    const place = join(folder, name)
    if (!isFolder && isWindows()) await copyFile(target, place)
    else if (!(await canLink(target, place))) {
      await cp(target, place, { recursive: true })
      copies.add(folder)
    }
  }
  await mkdir(join(folder, 'objects'))
  const remotes = remotesIn(settings)
  const needed = settings.filter(setting => isNeeded(setting, remotes))
  // Nor those that the user has for all repositories.
  const hooks = { name: 'core.hookspath', value: join(folder, 'hooks') }
  await writeFile(join(folder, 'config'), settingsText([...needed, ...SWITCHED_OFF, hooks]))
  return folder
}

/** On Windows no link leads to a network drive. */
async function canLink(target: string, place: string): Promise<boolean> {
  try {
    await symlink(target, place, 'junction')
    await stat(place)
    return true
  } catch {
    await rm(place, { force: true })
    return false
  }
}

const NEEDED =
  /^(?:core\.(?:abbrev|autocrlf|bare|eol|filemode|ignorecase|longpaths|precomposeunicode|quotepath|repositoryformatversion|safecrlf|sparsecheckout|sparsecheckoutcone|symlinks)|branch\..*\.(?:merge|remote)|extensions\.(?:compatobjectformat|objectformat|refstorage)|i18n\.(?:commitencoding|logoutputencoding)|remote\..*\.(?:fetch|url)|submodule\.(?:active|.*\.(?:active|url)))$/s

function isNeeded({ name, value }: GitSetting, remotes: ReadonlySet<string>): boolean {
  if (!NEEDED.test(name)) return false
  const harmless = harmlessValue(name)
  return harmless === 'remote'
    ? isKnownRemote(value, remotes)
    : harmless instanceof RegExp && harmless.test(value)
}

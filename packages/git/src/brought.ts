import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { digestOf, isExecutable, isWithin, realpathEffective, shareBehind, systemPath } from '@velmora/ground'
import type { Lead } from '@velmora/programs'
import { commandIn, commandOf } from './commandOf.ts'
import { placeOf, placesWith } from './entries.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import { type Repository, repositoryIn } from './Repository.ts'
import { type Git, type GitSetting, stampOf } from './settings.ts'
import { isInclude, pathOf, type SettingInUse, settingsFilesOf, settingsOf } from './settingsOf.ts'
import { smallText } from './smallText.ts'

/** Something of a repository that git would run or follow, and that isn't known to be harmless. */
export interface Brought {
  /** What it is and, in brackets, where it stands. */
  readonly text: string
  /** The programs in it. */
  readonly leads?: readonly Lead[]
  /** Nobody can tell what it may run. */
  readonly isUnclear?: true
  /** It lies among the project's files, where git itself may change it. */
  readonly isInTree?: boolean
}

/** A repository as a part of the project that a command works on. */
interface Part extends Repository {
  /** The top of that project, from which places are named. */
  readonly top: string
  /** Whether a folder that is set as a server needs no word: it isn't used, or judged itself. */
  readonly isSettled: (address: string) => boolean
  /** All that the command would use, also the user's own. */
  readonly settings: readonly SettingInUse[]
}

/**
 * Everything that a repository brings along but what is known to be harmless: settings, hooks, the steps of a rebase
 * that has stopped, and addresses in files.
 */
export async function broughtBy(part: Part, git: Git): Promise<readonly Brought[]> {
  const groups = await Promise.all([settingsFrom(part, git), hooksOf(part), stepsIn(part), addressesIn(part)])
  return groups.flat()
}

async function settingsFrom(part: Part, git: Git): Promise<readonly Brought[]> {
  const { dirname } = systemPath()
  const files = await settingsFilesOf(part, git)
  const remotes = remotesIn(await settingsOf(part, git))
  const brought: Brought[] = []
  for (const { file, settings } of files) {
    const place = placeIn(part, file)
    if (!settings) brought.push({ text: `settings that can't be read (${place})` })
    for (const setting of settings ?? []) {
      if (await isHarmless(setting, remotes, part)) continue
      const { name, value } = setting
      if (IS_SERVER.test(name) && isFolder(value) && part.isSettled(value)) continue
      const [, address] = /^url\.(.*)\.(?:push)?insteadof$/s.exec(name) ?? []
      const text = address ? `${value} leads to ${address} (${place})` : `${value} (${name} in ${place})`
      if (name === 'core.hookspath') {
        const folder = pathOf(value, part.tree ?? part.own)
        const programs = await programsIn(folder)
        const leads = [...programs.keys()].map(name => hookAt(systemPath().join(folder, name), part))
        brought.push({ ...versioned(text, digestOf([...programs])), leads, isInTree: isInTree(folder, part) })
      } else if (isInclude(name))
        brought.push({ text, isInTree: isInTree(pathOf(value, dirname(file)), part) })
      else if (harmlessValue(name) === 'file')
        brought.push({ text: `${await leadOf(pathOf(value, part.tree ?? part.own))}${text}` })
      else brought.push({ text, leads: address ? [] : [commandOf(setting, part.top)] })
    }
  }
  return brought
}

/** Where a link leads whose name doesn't tell it. */
async function leadOf(path: string): Promise<string> {
  const place = (await shareBehind(path)) ?? (await realpathEffective(path))
  return place === undefined || place === path ? '' : `${place} by `
}

const IS_SERVER = /^(?:remote\..*\.(?:push)?url|submodule\..*\.url)$/s

/** Others name a program, or a file that stands for a server. */
function isFolder(address: string): boolean {
  return !address.startsWith('-') && !address.includes('::') && !address.endsWith('.bundle')
}

async function isHarmless(
  { name, value }: GitSetting,
  remotes: ReadonlySet<string>,
  part: Part,
): Promise<boolean> {
  const { own, tree, top } = part
  const { resolve } = systemPath()
  const harmless = harmlessValue(name)
  switch (harmless) {
    case undefined:
      return false
    case 'remote':
      return isKnownRemote(value, remotes)
    case 'tree': {
      const place = resolve(own, value)
      const there = await repositoryIn(place)
      // The folder of a submodule may be empty in this branch.
      return there
        ? there.own === own
        : tree === undefined && own !== top && place !== top && isWithin(place, top)
    }
    // Git shows what it can't make sense of there.
    case 'file': {
      const path = pathOf(value, tree ?? own)
      // With such a sign git begins elsewhere. Windows signs the user in wherever it only looks at a share.
      if (/^[~%:]/.test(value) || !isWithin(path, top) || (await shareBehind(path))) return false
      const place = await realpathEffective(path)
      return place !== undefined && isWithin(place, top)
    }
    case 'hooks': {
      const [is, should] = await Promise.all([value, placeOf(part, 'hooks')].map(realPlace))
      return is !== undefined && is === should
    }
  }
  return harmless.test(value)
}

/** Every one that git would run, unless it is one of Git LFS. */
async function hooksOf(part: Part): Promise<readonly Brought[]> {
  const { settings, top, tree, own } = part
  const set = settings.flatMap(({ name, value, from }) => {
    const folder = pathOf(value, tree ?? own)
    // Those of the user are the user's, unless the project can put its own in their place.
    const isOfOthers = from === 'command' || (from === 'user' && isWithin(folder, top))
    return name === 'core.hookspath' && isOfOthers ? [folder] : []
  })
  const folders = [...placesWith(part, 'hooks').map(({ place }) => place), ...set]
  return (await Promise.all(folders.map(folder => hooksIn(folder, part)))).flat()
}

async function hooksIn(folder: string, part: Part): Promise<readonly Brought[]> {
  return [...(await programsIn(folder))]
    .filter(([, content]) => !HOOK_OF_LFS.test(content))
    .map(([name, content]) => {
      const file = systemPath().join(folder, name)
      const text = `${placeIn(part, file)} (hook)`
      const leads = [hookAt(file, part)]
      return { ...versioned(text, digestOf(content)), leads, isInTree: isInTree(folder, part) }
    })
}

/** The text changes too, so that an answer counts only for what was there when it was read. */
export function versioned(text: string, digest: string): Brought {
  return { text: text.replace(/\)$/, `, version ${digest.slice(0, 8)})`) }
}

function hookAt(path: string, { top }: Pick<Part, 'top'>): Lead {
  return { path, kind: 'program', top, self: path }
}

const HOOK_OF_LFS =
  /^#!\/bin\/sh\ncommand -v git-lfs >\/dev\/null 2>&1 \|\| \{ (?:echo|printf) >&2 "[^"`$]*"(?: "[^"`$]*")?; exit 2; \}\ngit lfs (?:post-checkout|post-commit|post-merge|pre-push) "\$@"\n$/

const MAX_READ = 1_048_576
/** More than git has hooks. */
const MAX_HOOKS = 100

/** The programs that lie in a folder of hooks, with what they hold or, of very large ones, when that changed. */
export async function programsIn(folder: string): Promise<ReadonlyMap<string, string>> {
  const { join } = systemPath()
  const names = await readdir(folder).catch(() => [])
  const programs = new Map<string, string>()
  for (const name of names.sort()) {
    const file = join(folder, name)
    if (name.endsWith('.sample') || !(await isExecutable(file))) continue
    const isSmall = programs.size < MAX_HOOKS && (await stat(file)).size <= MAX_READ
    programs.set(name, isSmall ? await readFile(file, 'latin1') : `${await stampOf(file)}`)
  }
  return programs
}

/** Git goes on with these where a rebase, a cherry-pick or a revert has stopped. */
async function stepsIn(part: Part): Promise<readonly Brought[]> {
  const steps = placesWith(part, 'steps').map(async ({ place, program }) => {
    const lines = (await smallText(place))?.split('\n') ?? []
    const programs = lines.flatMap(line => program?.exec(line)?.[1] ?? [])
    return programs.map(program => {
      return {
        text: `${program} (step in ${placeIn(part, place)})`,
        leads: [commandIn(program, part.top)],
      }
    })
  })
  return (await Promise.all(steps)).flat()
}

/** An old way to name servers, which can also be folders. */
async function addressesIn(part: Part): Promise<readonly Brought[]> {
  const files = placesWith(part, 'addresses').map(async ({ place }) => {
    const names = await readdir(place).catch(() => [])
    return names.map(name => ({ text: `${placeIn(part, systemPath().join(place, name))} (address)` }))
  })
  return (await Promise.all(files)).flat()
}

export function isInTree(path: string, { own, common, top }: Pick<Part, 'own' | 'common' | 'top'>): boolean {
  return isWithin(path, top) && !isWithin(path, own) && !isWithin(path, common)
}

/** A place as the project names it. */
export function placeIn({ top }: Pick<Part, 'top'>, place: string): string {
  return isWithin(place, top) ? systemPath().relative(top, place).replaceAll('\\', '/') : place
}

function realPlace(path: string): Promise<string | undefined> {
  return realpath(path).catch(() => undefined)
}

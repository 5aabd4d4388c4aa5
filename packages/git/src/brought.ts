import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { digestOf, isExecutable, isWithin, systemPath } from '@velmora/ground'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import { type Repository, repositoryIn } from './Repository.ts'
import { type Git, type GitSetting, settingsIn, stampOf } from './settings.ts'
import { smallText } from './smallText.ts'

/** Something of a repository that git would run or follow, and that isn't known to be harmless. */
export interface Brought {
  /** What it is and, in brackets, where it stands. */
  readonly text: string
  /** Another one once the program has changed, where it is a file of the repository. */
  readonly digest?: string
  /** It lies among the project's files, where git itself may change it. */
  readonly isInTree?: boolean
}

/** A repository as a part of the project that a command works on. */
interface Part extends Repository {
  /** The top of that project, from which places are named. */
  readonly top: string
  /** Whether a folder that is set as a server needs no word: it isn't used, or judged itself. */
  readonly isSettled: (address: string) => boolean
}

/**
 * Everything that a repository brings along but what is known to be harmless: settings, hooks, the steps of a rebase
 * that has stopped, and addresses in files.
 */
export async function broughtBy(part: Part, git: Git): Promise<readonly Brought[]> {
  const { own, common } = part
  const { join } = systemPath()
  const groups = await Promise.all([
    settingsFrom(join(common, 'config'), part, git),
    settingsFrom(join(own, 'config.worktree'), part, git),
    hooksIn(part),
    stepsIn(part),
    addressesIn(part),
  ])
  return groups.flat()
}

/** As deep as git itself follows them. */
const MAX_INCLUDED = 10

async function settingsFrom(file: string, part: Part, git: Git, depth = 0): Promise<readonly Brought[]> {
  const { dirname } = systemPath()
  const place = placeIn(part, file)
  const settings = await settingsIn(file, git)
  if (!settings) return [{ text: `settings that can't be read (${place})` }]
  const remotes = remotesIn(settings)
  const brought: Brought[] = []
  for (const setting of settings) {
    if (await isHarmless(setting, remotes, part)) continue
    const { name, value } = setting
    if (IS_SERVER.test(name) && isFolder(value) && part.isSettled(value)) continue
    const [, address] = /^url\.(.*)\.(?:push)?insteadof$/s.exec(name) ?? []
    const text = address ? `${value} leads to ${address} (${place})` : `${value} (${name} in ${place})`
    if (name === 'core.hookspath') {
      const folder = pathOf(value, part.tree ?? part.own)
      const digest = digestOf([...(await programsIn(folder))])
      brought.push({ ...versionOf(text, digest), isInTree: isInTree(folder, part) })
    } else if (/^include(?:if\..*)?\.path$/s.test(name)) {
      const included = pathOf(value, dirname(file))
      brought.push({ text, isInTree: isInTree(included, part) })
      if (depth < MAX_INCLUDED) brought.push(...(await settingsFrom(included, part, git, depth + 1)))
    } else brought.push({ text })
  }
  return brought
}

const IS_SERVER = /^(?:remote\..*\.(?:push)?url|submodule\..*\.url)$/s

/** Others name a program, or a file that stands for a server. */
function isFolder(address: string): boolean {
  return !address.startsWith('-') && !address.includes('::') && !address.endsWith('.bundle')
}

async function isHarmless(
  { name, value }: GitSetting,
  remotes: ReadonlySet<string>,
  { own, common, tree, top }: Part,
): Promise<boolean> {
  const { join, resolve } = systemPath()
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
    case 'hooks': {
      const [is, should] = await Promise.all([value, join(common, 'hooks')].map(realPlace))
      return is !== undefined && is === should
    }
  }
  return harmless.test(value)
}

/** Every one that git would run, unless it is one of Git LFS. */
async function hooksIn(part: Part): Promise<readonly Brought[]> {
  const { join } = systemPath()
  const folder = join(part.common, 'hooks')
  return [...(await programsIn(folder))]
    .filter(([, content]) => !HOOK_OF_LFS.test(content))
    .map(([name, content]) => versionOf(`${placeIn(part, join(folder, name))} (hook)`, digestOf(content)))
}

/** The text changes too, so that an answer counts only for what was there when it was read. */
function versionOf(text: string, digest: string): Brought {
  return { text: text.replace(/\)$/, `, version ${digest.slice(0, 8)})`), digest }
}

const HOOK_OF_LFS =
  /^#!\/bin\/sh\ncommand -v git-lfs >\/dev\/null 2>&1 \|\| \{ (?:echo|printf) >&2 "[^"`$]*"(?: "[^"`$]*")?; exit 2; \}\ngit lfs (?:post-checkout|post-commit|post-merge|pre-push) "\$@"\n$/

const MAX_READ = 1_048_576
/** More than git has hooks. */
const MAX_HOOKS = 100

/** The programs that lie in a folder of hooks, with what they hold or, of very large ones, when that changed. */
async function programsIn(folder: string): Promise<ReadonlyMap<string, string>> {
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
  const steps = Object.entries(STEPS).map(async ([path, pattern]) => {
    const file = systemPath().join(part.own, path)
    const lines = (await smallText(file))?.split('\n') ?? []
    const programs = lines.flatMap(line => pattern.exec(line)?.[1] ?? [])
    return programs.map(program => ({ text: `${program} (step in ${placeIn(part, file)})` }))
  })
  return (await Promise.all(steps)).flat()
}

/** The lines that name a program, with their files. A strategy is a program unless it is one of git's own. */
const STEPS: Readonly<Record<string, RegExp>> = {
  'rebase-merge/git-rebase-todo': /^\s*(?:x|exec)\s+(.*)/,
  'rebase-merge/strategy': /^(?!(?:ort|recursive)\s*$)(.+)/,
  'sequencer/opts': /^\s*strategy\s*=\s*(?!(?:ort|recursive)\s*$)(.+)/,
}

/** An old way to name servers, which can also be folders. */
async function addressesIn(part: Part): Promise<readonly Brought[]> {
  const { join } = systemPath()
  const folders = ['remotes', 'branches'].map(name => join(part.common, name))
  const files = folders.map(async folder => {
    const names = await readdir(folder).catch(() => [])
    return names.map(name => ({ text: `${placeIn(part, join(folder, name))} (address)` }))
  })
  return (await Promise.all(files)).flat()
}

/** A path of a setting, as git reads it. */
function pathOf(value: string, folder: string): string {
  const { join, resolve } = systemPath()
  return /^~[\\/]/.test(value) ? join(homedir(), value.slice(2)) : resolve(folder, value)
}

function isInTree(path: string, { own, common, top }: Part): boolean {
  return isWithin(path, top) && !isWithin(path, own) && !isWithin(path, common)
}

/** A place as the project names it. */
export function placeIn({ top }: Pick<Part, 'top'>, place: string): string {
  return isWithin(place, top) ? systemPath().relative(top, place).replaceAll('\\', '/') : place
}

function realPlace(path: string): Promise<string | undefined> {
  return realpath(path).catch(() => undefined)
}

import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { digestOf, ifPresent, isWithin, readOrdinary } from '@velmora/ground'
import { isRecord, parseRecord } from '@velmora/ground/json'
import { type Lead, versionOf } from '@velmora/programs'
import type { CodePlugin } from '../types/index.ts'

/** Something that a plug-in runs or follows by itself, and that others than the user may have written. */
export interface SaveProgram {
  /** One line for the user. */
  readonly text: string
  /** Another one as soon as it has changed. */
  readonly version: string
}

interface Project {
  readonly root: string
  /** Where files are saved. */
  readonly folders: readonly string[]
}

/**
 * What a plug-in would run by itself when a file is saved, apart from what is known to be harmless. `folder` is that of a
 * plug-in of the user's own.
 */
export async function savePrograms(
  plugin: CodePlugin,
  folder: string | null,
  project: Project | undefined,
): Promise<readonly SaveProgram[]> {
  if (folder !== null) return programsOfOwn(plugin, folder, project)
  // The other formatters follow nothing that could be a program.
  return plugin.id === 'prettier' && project ? programsOfPrettier(project) : []
}

/** All that the plug-in says, and what its save hook runs of the project. */
async function programsOfOwn(
  { commands, onSave, aiRules }: CodePlugin,
  folder: string,
  project: Project | undefined,
): Promise<readonly SaveProgram[]> {
  const said = [
    ...commands.map(
      ({ id, title, command }) => `${title}${id === onSave ? ', at each save' : ''}: ${command}`,
    ),
    ...(aiRules ? [`Rules for the AI: ${aiRules}`] : []),
  ].map(text => ({ text, version: digestOf([folder, text]) }))
  const hook = commands.find(({ id }) => id === onSave)
  return hook && project ? [...said, ...(await filesOf(hook.command, project.root))] : said
}

async function filesOf(command: string, root: string): Promise<readonly SaveProgram[]> {
  const version = await versionOf([{ path: root, kind: 'shell', text: command, top: root }])
  const settings = version?.looksFurther === false ? [] : await settingsOfTools(root)
  if (version)
    return [...[...version.files].map(([path, digest]) => programAt(path, digest, root)), ...settings]
  // What these lead to can't be told, but they themselves can.
  const named = command.split(/[\s"';&|()<>]+/).filter(word => /[\\/]/.test(word))
  const places = named.map(word => resolve(root, word.replace(/^~(?=\/)/, homedir())))
  return [...(await allAt(places, root)), ...settings]
}

/** Installed tools look for their settings at the top of a project, and some of these are scripts: "eslint.config.js". */
async function settingsOfTools(root: string): Promise<readonly SaveProgram[]> {
  return allAt(await namesIn(root, /config|rc(?:\.\w+)?$/i), root)
}

async function allAt(paths: readonly string[], root: string): Promise<readonly SaveProgram[]> {
  return (await Promise.all(paths.map(path => programsAt({ path, kind: 'whole' }, root)))).flat()
}

/**
 * What Prettier runs of a project: its settings can be scripts or name some, and npx, which starts it, takes the project's
 * own before any other.
 */
async function programsOfPrettier({ root, folders }: Project): Promise<readonly SaveProgram[]> {
  const modules = join(root, 'node_modules')
  const places = new Set([root, ...folders.flatMap(folder => upwards(folder, root))])
  const found = await Promise.all([
    ...[modules, join(modules, '.bin')].map(place => namesIn(place, /^prettier(?:\.\w+)?$/i)),
    ...[...places].map(place => namesIn(place, /prettier(?!ignore$)|^\.npmrc$|^package\.(?:json|yaml)$/i)),
  ])
  return (await Promise.all(found.flat().map(path => followedAt(path, root)))).flat()
}

async function namesIn(folder: string, pattern: RegExp): Promise<readonly string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.filter(name => pattern.test(name)).map(name => join(folder, name))
}

async function followedAt(path: string, root: string): Promise<readonly SaveProgram[]> {
  if (/\.[cm]?[jt]s$/.test(path)) {
    const all = await programsAt({ path, kind: 'javascript' }, root)
    return all.length > 0 ? all : programsAt({ path, kind: 'whole' }, root)
  }
  const content = await ifPresent(readOrdinary(path)).catch(() => undefined)
  // A folder is an installed package.
  if (!content) return programsAt({ path: join(path, 'package.json'), kind: 'whole' }, root)
  const isManifest = basename(path) === 'package.json'
  const text = isManifest ? settingsIn(content.toString()) : content.toString()
  return onlySays(text) && basename(path) !== '.npmrc' ? [] : [programAt(path, digestOf(text), root)]
}

/** Of all that a package says, what Prettier and npx go by: the rest changes every day. */
function settingsIn(manifest: string): string {
  const { name, bin, directories, prettier = {} } = parseRecord(manifest) ?? {}
  const programs = JSON.stringify([name, bin, directories])
  return (bin !== undefined && /prettier/i.test(programs)) ||
    (isRecord(directories) && directories.bin !== undefined)
    ? JSON.stringify([programs, prettier])
    : JSON.stringify(prettier)
}

/** Whether settings only say how a text is to look. */
function onlySays(text: string): boolean {
  if (/\\|plugins/.test(text)) return false
  // A blank line fits in one way only: each other way would double the time that many of them take.
  return parseRecord(text) !== undefined || /^(?:[^\S\n]*(?:#.*)?\n)*\w+:\s/.test(text)
}

async function programsAt(lead: Lead, root: string): Promise<readonly SaveProgram[]> {
  const version = await versionOf([lead])
  return [...(version?.files ?? [])].map(([path, digest]) => programAt(path, digest, root))
}

function programAt(path: string, digest: string, root: string): SaveProgram {
  const text = isWithin(path, root) ? relative(root, path).replaceAll('\\', '/') : path
  return { text, version: digestOf([path, digest]) }
}

/** A folder of the project with those around it. */
function upwards(folder: string, root: string): readonly string[] {
  return folder === root || !isWithin(folder, root) ? [root] : [folder, ...upwards(dirname(folder), root)]
}

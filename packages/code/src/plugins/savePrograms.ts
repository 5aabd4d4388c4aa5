import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { digestOf, ifPresent, isWithin, readOrdinary } from '@velmora/ground'
import { isRecord, parseRecord } from '@velmora/ground/json'
import { type Lead, readProgram, versionOf } from '@velmora/programs'
import type { CodePlugin } from '../types/index.ts'
import { packageDigest } from './packageDigest.ts'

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
 * What Prettier runs of a project, and of the folders around it up to the top of the drive: its settings can be scripts or
 * name some, and npx, which starts it, takes one that is installed there before any other.
 */
async function programsOfPrettier({ root, folders }: Project): Promise<readonly SaveProgram[]> {
  const places = new Set([root, ...folders].flatMap(upwards))
  const found = [...places].map(async place => {
    const modules = join(place, 'node_modules')
    const names = await Promise.all([
      namesIn(modules, /^prettier(?:-plugin-.*)?$/i),
      namesIn(join(modules, '.bin'), /^prettier(?:\.\w+)?$/i),
      // Older ones load each that lies beside them.
      ...(await namesIn(modules, /^@/)).map(scope => {
        return namesIn(scope, basename(scope) === '@prettier' ? /^plugin-/ : /^prettier-plugin-/)
      }),
      namesIn(place, /prettier(?!ignore$)|^package\.(?:json|yaml)$/i),
      // The user's own counts for every project.
      place === homedir() ? [] : namesIn(place, /^\.npmrc$/i),
    ])
    return names.flat()
  })
  return (await Promise.all((await Promise.all(found)).flat().map(path => followedAt(path, root)))).flat()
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
  const isPackage = (await ifPresent(stat(path)))?.isDirectory()
  if (isPackage) return [programAt(path, await packageDigest(path), root)]
  const content = await ifPresent(readOrdinary(path)).catch(() => undefined)
  if (!content) return []
  const isManifest = basename(path) === 'package.json'
  const text = isManifest ? settingsIn(content.toString()) : content.toString()
  const isSettings = basename(path) !== '.npmrc' && basename(dirname(path)) !== '.bin'
  if (isSettings && onlySays(text)) return []
  return [
    programAt(path, digestOf(text), root),
    ...(isSettings ? await scriptsNamedIn(text, path, root) : []),
  ]
}

/** Settings name scripts from where they lie, or from where Prettier was started. */
async function scriptsNamedIn(text: string, path: string, root: string): Promise<readonly SaveProgram[]> {
  const names = new Set(text.match(/[\w@./-]*\w/g))
  const imports = [...names].map(name => `import "./${name}"`).join('\n')
  const folders = [...new Set([dirname(path), root])]
  const { files } = await readProgram(
    folders.map(folder => ({ path: folder, kind: 'javascript', text: imports })),
  )
  return [...files].map(([file, digest]) => programAt(file, digest, root))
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

/** Whether settings are known to say only how a text is to look. Anything else could name a program. */
function onlySays(text: string): boolean {
  const settings = parseRecord(text)
  return settings ? isLayout(settings) : text.split('\n').every(isLayoutLine)
}

const LAYOUT = new Set(
  `$schema arrowParens bracketSameLine bracketSpacing embeddedLanguageFormatting endOfLine experimentalOperatorPosition
  experimentalTernaries htmlWhitespaceSensitivity insertPragma jsxBracketSameLine jsxSingleQuote objectWrap printWidth
  proseWrap quoteProps requirePragma semi singleAttributePerLine singleQuote tabWidth trailingComma useTabs
  vueIndentScriptAndStyle`.split(/\s+/),
)

/** Any other name stands for a script. */
const PARSERS = new Set<unknown>(
  `acorn angular babel babel-flow babel-ts css espree flow glimmer graphql html json json5 jsonc json-stringify less lwc
  markdown mdx meriyah scss typescript vue yaml`.split(/\s+/),
)

function isLayout(settings: Readonly<Record<string, unknown>>): boolean {
  return Object.entries(settings).every(([name, value]) => {
    if (name === 'overrides') return Array.isArray(value) && value.every(isOverride)
    return name === 'parser' ? PARSERS.has(value) : LAYOUT.has(name)
  })
}

function isOverride(value: unknown): boolean {
  if (!isRecord(value)) return false
  const { files, excludeFiles, options = {}, ...others } = value
  return Object.keys(others).length === 0 && isRecord(options) && isLayout(options)
}

/** In YAML, as nearly everybody writes it: a name with a plain value, or one of several files. */
function isLayoutLine(line: string): boolean {
  const found = /^\s*(?:- +)?(?:([\w$]+):)?\s*(?:"([^"\\]*)"|'([^']*)'|([\w.+-]*))\s*(?:#.*)?$/.exec(line)
  if (!found) return false
  const [, name, ...values] = found
  const value = values.find(each => each !== undefined)
  // A text alone is the name of a package with settings.
  if (name === undefined) return value === '' || value === '---' || /^\s*- /.test(line)
  if (name === 'files' || name === 'excludeFiles') return true
  return name === 'overrides' || name === 'options' ? value === '' : isLayout({ [name]: value })
}

async function programsAt(lead: Lead, root: string): Promise<readonly SaveProgram[]> {
  const version = await versionOf([lead])
  return [...(version?.files ?? [])].map(([path, digest]) => programAt(path, digest, root))
}

function programAt(path: string, digest: string, root: string): SaveProgram {
  const text = isWithin(path, root) ? relative(root, path).replaceAll('\\', '/') : path
  return { text, version: digestOf([path, digest]) }
}

/** A folder with all those around it. */
function upwards(folder: string): readonly string[] {
  const above = dirname(folder)
  return above === folder ? [folder] : [folder, ...upwards(above)]
}

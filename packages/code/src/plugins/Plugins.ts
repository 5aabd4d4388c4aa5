import { dirname, join } from 'node:path'
import { digestOf, plainLine } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { SaveHook } from '../files/SavedFile.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { Run, Runner, StartOptions } from '../run/Runner.ts'
import { withPython } from '../run/withPython.ts'
import type { CodeSettings, SavedSettings } from '../SavedSettings.ts'
import type { CodePlugin, PluginCommand, PluginView, TrustQuestion } from '../types/index.ts'
import { BUILT_IN_PLUGINS } from './builtIn.ts'
import { fillCommand, losesSigns } from './fillCommand.ts'
import type { PythonTools } from './PythonTools.ts'
import { readUserPlugin } from './readUserPlugin.ts'
import { type SaveProgram, savePrograms } from './savePrograms.ts'

const MAX_USER_PLUGINS = 50
/** The oldest answers are forgotten first. */
const MAX_AGREED = 2_000

interface Collaborators {
  readonly settings: SavedSettings
  readonly runner: Pick<Runner, 'start' | 'end'>
  readonly tools: PythonTools
  /** The one that is open. */
  readonly project: () => Project | undefined
}

type Project = Pick<Workspace, 'root'>

interface Installed {
  readonly plugin: CodePlugin
  readonly isOn: boolean
  /** Where a plug-in of the user's own lies. */
  readonly folder: string | null
}

/** The plug-ins of the code workspace: what they offer, which are on, and what they do. */
export class Plugins {
  readonly #settings: SavedSettings
  readonly #runner: Pick<Runner, 'start' | 'end'>
  readonly #tools: PythonTools
  readonly #project: () => Project | undefined
  /** Where plug-ins work on files: programs have settings of their own in some folders. */
  readonly #folders = new Set<string>()

  constructor({ settings, runner, tools, project }: Collaborators) {
    this.#settings = settings
    this.#runner = runner
    this.#tools = tools
    this.#project = project
  }

  /** The built-in ones, then the user's own as their folders say now. */
  async list(): Promise<readonly PluginView[]> {
    return Promise.all((await this.#installed()).map(each => this.#viewOf(each)))
  }

  /** Asks first where the plug-in would run by itself what the user hasn't agreed to yet. */
  async setEnabled(id: string, enabled: boolean, read?: string): Promise<TrustQuestion | undefined> {
    const all = await this.#installed()
    // Those in two folders may share one id, and then one switch.
    const named = all.filter(({ plugin }) => plugin.id === id)
    if (named.length === 0) throw new InvalidInput('That plugin is not installed.')
    const unread = enabled ? (await Promise.all(named.map(each => this.#unreadOf(each)))).flat() : []
    if (unread.length > 0) {
      const digest = digestOf(unread.map(({ version }) => version))
      if (read !== digest) return { programs: unread.map(({ text }) => plainLine(text)).join('\n'), digest }
    }
    // The editor has one theme at a time.
    const isTheme = named.some(({ plugin }) => plugin.theme)
    const replaced = enabled && isTheme ? all.filter(({ plugin }) => plugin.theme) : []
    const off = Object.fromEntries(replaced.map(({ plugin }) => [plugin.id, false]))
    await this.#settings.change({
      plugins: { ...this.#settings.now.plugins, ...off, [id]: enabled },
      ...this.#withAgreed(unread),
    })
    return undefined
  }

  /** Adds the plug-in in a folder, which waits until the user has agreed to what it runs. */
  async add(folder: string): Promise<void> {
    const { id } = await readUserPlugin(folder)
    const { plugins, userPlugins } = this.#settings.now
    await this.#settings.change({
      userPlugins: [...userPlugins.filter(known => known !== folder), folder].slice(-MAX_USER_PLUGINS),
      plugins: { ...plugins, [id]: true },
    })
  }

  #withAgreed(programs: readonly SaveProgram[]): Pick<CodeSettings, 'agreed'> {
    const versions = programs.map(({ version }) => version)
    const others = this.#settings.now.agreed.filter(known => !versions.includes(known))
    return { agreed: [...others, ...versions].slice(-MAX_AGREED) }
  }

  async #installed(): Promise<readonly Installed[]> {
    const { plugins: switches, userPlugins } = this.#settings.now
    const isOn = (id: string, otherwise: boolean) =>
      Object.hasOwn(switches, id) ? switches[id] === true : otherwise
    const builtIn = BUILT_IN_PLUGINS.map(({ defaultOn = false, ...plugin }) => {
      return { plugin, isOn: isOn(plugin.id, defaultOn), folder: null }
    })
    const own = userPlugins.map(async folder => {
      const plugin = await readUserPlugin(folder).catch(() => undefined)
      return plugin ? [{ plugin, isOn: isOn(plugin.id, true), folder }] : []
    })
    return [...builtIn, ...(await Promise.all(own)).flat()]
  }

  /** Nobody looks for what a plug-in would run that is off. */
  async #viewOf(installed: Installed, project?: Project): Promise<PluginView> {
    const { plugin, isOn, folder } = installed
    const waits = isOn && (await this.#unreadOf(installed, project)).length > 0
    return { ...plugin, enabled: isOn && !waits, waits, builtIn: folder === null, folder }
  }

  /** What a plug-in would run by itself, and the user hasn't agreed to. */
  async #unreadOf({ plugin, folder }: Installed, project = this.#project()): Promise<readonly SaveProgram[]> {
    const place = project && { root: project.root, folders: [...this.#folders] }
    const programs = await savePrograms(plugin, folder, place)
    return programs.filter(({ version }) => !this.#settings.now.agreed.includes(version))
  }

  /** The command of a plug-in that is on, also with what it would run or follow for that file. */
  async find(
    pluginId: string,
    commandId: string,
    path?: string,
  ): Promise<readonly [CodePlugin, PluginCommand]> {
    const project = this.#project()
    if (project && path !== undefined) this.#folders.add(dirname(join(project.root, path)))
    const plugin = (await this.list()).find(({ id }) => id === pluginId)
    const command = plugin?.commands.find(({ id }) => id === commandId)
    if (!plugin || !command) throw new InvalidInput('That plugin command is not available.')
    if (!plugin.enabled) throw new InvalidInput(`Turn ${plugin.name} on first.`)
    const missing = command.id === 'install' ? undefined : await this.#missingFor(plugin)
    if (missing) throw new InvalidInput(`${missing}.`)
    return [plugin, command]
  }

  /** What the user has to install before the plug-in can work, if anything. */
  async #missingFor(plugin: CodePlugin): Promise<string | undefined> {
    return this.#tools.has(plugin) ? this.#tools.missing(plugin) : undefined
  }

  /** Starts a command for a file of the project, or for none. */
  async run(
    plugin: CodePlugin,
    command: PluginCommand,
    { root }: Project,
    path?: string,
    start: Pick<StartOptions, 'program' | 'mayAsk' | 'byItself'> = {},
  ): Promise<Run> {
    const label = `${plugin.name}: ${command.title}`
    const line = await withPython(fillCommand(command.command, path))
    if (!this.#tools.has(plugin)) return this.#runner.start(line, root, { ...start, label })
    const file = path === undefined ? undefined : join(root, path)
    const { program, cwd, shown } = await this.#tools.programFor(command, file)
    return this.#runner.start(shown, cwd, { ...start, program, label })
  }

  /** Lets the first plug-in that wants it work on a file that was just saved. */
  async runOnSave(project: Project, path: string): Promise<SaveHook | undefined> {
    const [found] = (await this.#hooksFor(project, path)).filter(({ plugin }) => plugin.enabled)
    if (!found || (await this.#missingFor(found.plugin))) return undefined
    const { plugin, command } = found
    const run = await this.run(plugin, command, project, path, { byItself: true })
    const { completion } = run
    const ofProject = !command.command.includes('{file}')
    return { name: plugin.name, ofProject, completion, stop: () => this.#runner.end(run) }
  }

  /** Why no plug-in works on a saved file that one is for, with what the user can do about it. */
  async heldBack(project: Project, path: string): Promise<string | undefined> {
    const hooks = await this.#hooksFor(project, path)
    const waiting = hooks.find(({ plugin }) => plugin.waits)
    if (waiting) return `${waiting.plugin.name} waits for you to turn it on again under Plugins`
    const ready = hooks.find(({ plugin }) => plugin.enabled)
    return ready && this.#missingFor(ready.plugin)
  }

  /** The plug-ins that are on and want to work on a saved file, with their commands for it. */
  async #hooksFor(project: Project, path: string) {
    this.#folders.add(dirname(join(project.root, path)))
    const hooks = (await this.#installed()).map(async installed => {
      const { plugin, isOn } = installed
      const command = plugin.commands.find(({ id }) => id === plugin.onSave)
      if (!isOn || !command || FILES[plugin.id]?.test(path) === false) return []
      // It would work on another file.
      const isOther =
        !this.#tools.has(plugin) && losesSigns(path) && fillCommand(command.command, path) !== command.command
      return isOther ? [] : [{ plugin: await this.#viewOf(installed, project), command }]
    })
    return (await Promise.all(hooks)).flat()
  }

  /** What the assistant has to keep to, a line for each plug-in that says something. */
  async aiRules(): Promise<string> {
    const rules = (await this.list()).flatMap(({ enabled, aiRules }) => (enabled && aiRules ? [aiRules] : []))
    return rules.map(rule => `- ${rule}`).join('\n')
  }
}

/** The files that a save hook is for. Those of other plug-ins run for every file. */
const FILES: Readonly<Record<string, RegExp>> = {
  prettier: /\.(?:[jt]sx?|m[jt]sx?|css|scss|less|html|json|md|ya?ml|vue|svelte)$/i,
  ruff: /\.py$/i,
  black: /\.py$/i,
  go: /\.go$/i,
}

import { InvalidInput } from '@velmora/ground/validate'
import type { SaveHook } from '../files/SavedFile.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { Run, Runner, StartOptions } from '../run/Runner.ts'
import { withPython } from '../run/withPython.ts'
import type { SavedSettings } from '../SavedSettings.ts'
import type { CodePlugin, PluginCommand, PluginView } from '../types/index.ts'
import { BUILT_IN_PLUGINS } from './builtIn.ts'
import { fillCommand, losesSigns } from './fillCommand.ts'
import { readUserPlugin } from './readUserPlugin.ts'

const MAX_USER_PLUGINS = 50

interface Collaborators {
  readonly settings: SavedSettings
  readonly runner: Pick<Runner, 'start' | 'end'>
}

type Project = Pick<Workspace, 'root'>

/** The plug-ins of the code workspace: what they offer, which are on, and what they do. */
export class Plugins {
  readonly #settings: SavedSettings
  readonly #runner: Pick<Runner, 'start' | 'end'>

  constructor({ settings, runner }: Collaborators) {
    this.#settings = settings
    this.#runner = runner
  }

  /** The built-in ones, then the user's own as their folders say now. */
  async list(): Promise<readonly PluginView[]> {
    const { plugins: switches, userPlugins } = this.#settings.now
    const isOn = (id: string, otherwise: boolean) =>
      Object.hasOwn(switches, id) ? switches[id] === true : otherwise
    const builtIn = BUILT_IN_PLUGINS.map(({ defaultOn = false, ...plugin }) => {
      return { ...plugin, enabled: isOn(plugin.id, defaultOn), builtIn: true, folder: null }
    })
    const own = userPlugins.map(async folder => {
      const plugin = await readUserPlugin(folder).catch(() => undefined)
      return plugin ? [{ ...plugin, enabled: isOn(plugin.id, true), builtIn: false, folder }] : []
    })
    return [...builtIn, ...(await Promise.all(own)).flat()]
  }

  async setEnabled(id: string, enabled: boolean): Promise<void> {
    const plugins = await this.list()
    const plugin = plugins.find(plugin => plugin.id === id)
    if (!plugin) throw new InvalidInput('That plugin is not installed.')
    // The editor has one theme at a time.
    const replaced = enabled && plugin.theme ? plugins.filter(({ theme }) => theme) : []
    const off = Object.fromEntries(replaced.map(({ id }) => [id, false]))
    await this.#settings.change({ plugins: { ...this.#settings.now.plugins, ...off, [id]: enabled } })
  }

  /** Adds the plug-in in a folder and switches it on. */
  async add(folder: string): Promise<void> {
    const { id } = await readUserPlugin(folder)
    const { plugins, userPlugins } = this.#settings.now
    await this.#settings.change({
      userPlugins: [...userPlugins.filter(known => known !== folder), folder].slice(-MAX_USER_PLUGINS),
      plugins: { ...plugins, [id]: true },
    })
  }

  /** The command of a plug-in that is on. */
  async find(pluginId: string, commandId: string): Promise<readonly [CodePlugin, PluginCommand]> {
    const plugin = (await this.list()).find(({ id }) => id === pluginId)
    const command = plugin?.commands.find(({ id }) => id === commandId)
    if (!plugin || !command) throw new InvalidInput('That plugin command is not available.')
    if (!plugin.enabled) throw new InvalidInput(`Turn ${plugin.name} on first.`)
    return [plugin, command]
  }

  /** Starts a command for a file of the project, or for none. */
  async run(
    { name }: CodePlugin,
    { title, command }: PluginCommand,
    { root }: Project,
    path?: string,
    start: Pick<StartOptions, 'program' | 'mayAsk'> = {},
  ): Promise<Run> {
    const label = `${name}: ${title}`
    return this.#runner.start(await withPython(fillCommand(command, path)), root, { ...start, label })
  }

  /** Lets the first plug-in that wants it work on a file that was just saved. */
  async runOnSave(project: Project, path: string): Promise<SaveHook | undefined> {
    for (const plugin of await this.list()) {
      const command = plugin.commands.find(({ id }) => id === plugin.onSave)
      if (!plugin.enabled || !command || FILES[plugin.id]?.test(path) === false) continue
      // It would work on another file.
      if (losesSigns(path) && fillCommand(command.command, path) !== command.command) continue
      const run = await this.run(plugin, command, project, path)
      const { completion } = run
      const ofProject = !command.command.includes('{file}')
      return { name: plugin.name, ofProject, completion, stop: () => this.#runner.end(run) }
    }
    return undefined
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

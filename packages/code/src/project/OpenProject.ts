import { existsSync } from 'node:fs'
import { mkdir, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { InvalidInput } from '@velmora/ground/validate'
import type { SavedFiles } from '../files/SavedFiles.ts'
import { Workspace } from '../files/Workspace.ts'
import type { SavedSettings } from '../SavedSettings.ts'
import type { CodeState, ProjectTemplate } from '../types/index.ts'
import { isRepo } from './git.ts'
import { projectAround } from './projectAround.ts'
import { templateFiles } from './templates.ts'

const MAX_RECENTS = 12

/** The one project that is open, and those that were. */
export class OpenProject {
  readonly #settings: SavedSettings
  readonly #projectsDir: string
  readonly #saved: SavedFiles
  #workspace: Workspace | undefined

  constructor(settings: SavedSettings, projectsDir: string, saved: SavedFiles) {
    this.#saved = saved
    this.#settings = settings
    this.#projectsDir = projectsDir
  }

  get workspace(): Workspace | undefined {
    return this.#workspace
  }

  need(): Workspace {
    if (!this.#workspace) throw new InvalidInput('Open a folder first.')
    return this.#workspace
  }

  state(): CodeState {
    const { root = null, name = null } = this.#workspace ?? {}
    const recents = this.#settings.now.recents.filter(({ path }) => existsSync(path))
    return { root, name, recents, git: root !== null && isRepo(root) }
  }

  /** Opens the folder again that was open last, if it is still there. */
  restore(): void {
    const { root } = this.#settings.now
    try {
      if (root) this.#workspace = new Workspace(root, this.#saved)
    } catch {
      // It can be opened again from the recent ones once it is back.
    }
  }

  async open(folder: string): Promise<CodeState> {
    const status = await stat(folder).catch(() => undefined)
    if (!status?.isDirectory()) throw new InvalidInput('That folder no longer exists.')
    const workspace = new Workspace(folder, this.#saved)
    this.#workspace = workspace
    const { root, name } = workspace
    const others = this.#settings.now.recents.filter(({ path }) => path !== root)
    await this.#settings.change({ root, recents: [{ path: root, name }, ...others].slice(0, MAX_RECENTS) })
    return this.state()
  }

  openRecent(path: string): Promise<CodeState> {
    if (!this.#settings.now.recents.some(recent => recent.path === path))
      throw new InvalidInput('That folder is not in your recent list.')
    return this.open(path)
  }

  /** The project whose repository the open folder belongs to. */
  async openAround(): Promise<CodeState> {
    const { root, name } = this.need()
    const around = await projectAround(root)
    if (!around) throw new InvalidInput(`${name} belongs to no other project.`)
    return this.open(around.path)
  }

  async close(): Promise<CodeState> {
    this.#workspace = undefined
    await this.#settings.change({ root: null })
    return this.state()
  }

  async create(name: string, template: ProjectTemplate): Promise<CodeState> {
    const folder = join(this.#projectsDir, name)
    if (existsSync(folder))
      throw new InvalidInput(`A project called ${name} already exists in ${this.#projectsDir}.`)
    for (const [path, text] of Object.entries(templateFiles(template, name))) {
      const file = join(folder, path)
      await mkdir(dirname(file), { recursive: true })
      await writeFile(file, text)
    }
    return this.open(folder)
  }
}

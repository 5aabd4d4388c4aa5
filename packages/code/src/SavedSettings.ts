import { JsonFile, type Logger, messageOf, recordsIn, textIn, textsIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { RecentFolder } from './types/index.ts'

/** What the code workspace remembers. */
export interface CodeSettings {
  /** The folder that was open last. */
  readonly root: string | null
  readonly recents: readonly RecentFolder[]
  /** The plug-ins that the user switched on or off. */
  readonly plugins: Readonly<Record<string, boolean>>
  /** The folders of the user's own plug-ins. */
  readonly userPlugins: readonly string[]
  /** The versions of what the user lets plug-ins run and follow by themselves. */
  readonly agreed: readonly string[]
  /** Local models that can't fill in text between two others. */
  readonly noInfill: readonly string[]
}

export class SavedSettings {
  readonly #file: JsonFile<CodeSettings>
  readonly #log: Pick<Logger, 'info'>
  #now = readSettings({})

  constructor(path: string, log: Pick<Logger, 'info'>) {
    this.#log = log
    this.#file = new JsonFile(path, content => (isRecord(content) ? readSettings(content) : undefined))
  }

  get now(): CodeSettings {
    return this.#now
  }

  /** A file that can't be read is left aside. */
  async load(): Promise<void> {
    try {
      this.#now = (await this.#file.read()) ?? this.#now
      if (this.#file.damaged) this.#log.info('code: could not read its settings: the file is damaged')
    } catch (error) {
      this.#log.info(`code: could not read its settings: ${messageOf(error)}`)
    }
  }

  /** Counts at once, also when it can't be saved. */
  async change(change: Partial<CodeSettings>): Promise<void> {
    this.#now = { ...this.#now, ...change }
    try {
      await this.#file.write(this.#now)
    } catch (error) {
      this.#log.info(`code: could not save its settings: ${messageOf(error)}`)
    }
  }
}

/** Whatever a field holds that isn't as it should be counts as nothing. Fields of a newer version stay. */
function readSettings(content: Readonly<Record<string, unknown>>): CodeSettings {
  const plugins = isRecord(content.plugins) ? Object.entries(content.plugins) : []
  return {
    ...content,
    root: textIn(content, 'root') || null,
    recents: recordsIn(content, 'recents')
      .map(recent => ({ path: textIn(recent, 'path'), name: textIn(recent, 'name') }))
      .filter(({ path }) => path !== ''),
    plugins: Object.fromEntries(plugins.filter(isSwitch)),
    userPlugins: textsIn(content, 'userPlugins'),
    agreed: textsIn(content, 'agreed'),
    noInfill: textsIn(content, 'noInfill'),
  }
}

function isSwitch(entry: [string, unknown]): entry is [string, boolean] {
  return typeof entry[1] === 'boolean'
}

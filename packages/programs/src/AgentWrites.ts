import { isWithin, PassingSettings, type SettingsTable, systemPath, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { isPlainText } from './isPlainText.ts'
import type { ProgramVersion } from './versionOf.ts'

const KEY = 'programs.agentWrites'
/** The folders written to longest ago are forgotten first, and that counts as a change there, too. */
const MAX_FOLDERS = 500

/** What agents have written to a folder since the user agreed to something there. */
interface Unread {
  /** When they had written there before. */
  readonly time: string | undefined
  /** What each file held, where the user can still read the change. */
  readonly files: Map<string, string | null | undefined>
}

/**
 * Remembers where agents have written something that could be a program, or say what one does. What a program loads
 * can't always be read from its files, so an answer that lasts ends with whatever agents write where it may look.
 */
export class AgentWrites {
  readonly #settings: SettingsTable
  /** By folder. After a start, what isn't read yet stays so until the user agrees again. */
  readonly #unread = new Map<string, Unread>()

  constructor(settings: SettingsTable = new PassingSettings()) {
    this.#settings = settings
  }

  /**
   * `place` is where links lead. `before` is the text that an agent changes there, or null for a new file, where the user
   * can still read the change.
   */
  add(place: string, before?: string | null): void {
    if (isPlainText(place)) return
    const folder = systemPath().dirname(place)
    const unread = this.#unread.get(folder) ?? { time: this.#folders()[folder], files: new Map() }
    if (!unread.files.has(place)) unread.files.set(place, before)
    this.#unread.set(folder, unread)
    this.#set(folder, new Date().toISOString())
  }

  /** Anything may have changed in the folder, so nobody can have read it all. */
  addFolder(folder: string): void {
    this.#unread.delete(folder)
    this.#set(folder, new Date().toISOString())
  }

  /** The user has read what a file holds, beside an earlier text of it or, without one, all of it. */
  read(place: string, original: string | null): void {
    const folder = systemPath().dirname(place)
    const unread = this.#unread.get(folder)
    const before = unread?.files.get(place)
    const isAll = original === null || (typeof before === 'string' && withPlainEnds(before) === original)
    if (!unread?.files.has(place) || !isAll) return
    unread.files.delete(place)
    if (unread.files.size > 0) return
    this.#unread.delete(folder)
    this.#set(folder, unread.time)
  }

  /** The user has agreed to what is in a project as it is now. */
  settle(project: string): void {
    for (const folder of this.#unread.keys()) if (isWithin(folder, project)) this.#unread.delete(folder)
  }

  #set(folder: string, time: string | undefined): void {
    const others = Object.entries(this.#folders()).filter(([known]) => known !== folder)
    const entries = time === undefined ? others : [...others, [folder, time] as const]
    this.#settings.setSetting(KEY, Object.fromEntries(entries.slice(-MAX_FOLDERS)))
  }

  /**
   * Another one as soon as agents have written beside a program's files, or where it may look for more. `cwd` is where
   * links lead, too.
   */
  stampOf({ folders, looksFurther }: Pick<ProgramVersion, 'folders' | 'looksFurther'>, cwd: string): string {
    const searched = looksFurther ? [...folders, cwd] : []
    return Object.entries(this.#folders())
      .filter(([written]) => folders.has(written) || searched.some(folder => concerns(written, folder)))
      .map(([written, time]) => `${written} ${time}`)
      .sort()
      .join('\n')
  }

  #folders(): Readonly<Record<string, string>> {
    const stored = this.#settings.getSetting(KEY)
    if (!isRecord(stored)) return {}
    return Object.fromEntries(Object.keys(stored).map(folder => [folder, textIn(stored, folder)]))
  }
}

function withPlainEnds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/**
 * Programs look for more below themselves and in the folders above them. What is installed, or set for programs, counts
 * for everything that lies beside its folder.
 */
function concerns(written: string, folder: string): boolean {
  const reach = written.replace(/[\\/](?:\.|node_modules(?=[\\/]|$)|site-packages(?=[\\/]|$)).*/s, '')
  return isWithin(written, folder) || isWithin(folder, reach || systemPath().parse(written).root)
}

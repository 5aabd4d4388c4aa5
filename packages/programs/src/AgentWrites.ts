import { isWithin, PassingSettings, type SettingsTable, systemPath, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { isPlainText } from './isPlainText.ts'
import type { ProgramVersion } from './versionOf.ts'

const KEY = 'programs.agentWrites'
/** The folders written to longest ago are forgotten first, and that counts as a change there, too. */
const MAX_FOLDERS = 500

/**
 * Remembers where agents have written something that could be a program, or say what one does. What a program loads
 * can't always be read from its files, so an answer that lasts ends with whatever agents write where it may look.
 */
export class AgentWrites {
  readonly #settings: SettingsTable

  constructor(settings: SettingsTable = new PassingSettings()) {
    this.#settings = settings
  }

  /** `place` is where links lead: a file, or a folder in which anything may have changed. */
  add(place: string, isFolder = false): void {
    if (!isFolder && isPlainText(place)) return
    const folder = isFolder ? place : systemPath().dirname(place)
    const others = Object.entries(this.#folders()).filter(([known]) => known !== folder)
    const entries = [...others, [folder, new Date().toISOString()] as const]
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

/**
 * Programs look for more below themselves and in the folders above them. What is installed, or set for programs, counts
 * for everything that lies beside its folder.
 */
function concerns(written: string, folder: string): boolean {
  const reach = written.replace(/[\\/](?:\.|node_modules(?=[\\/]|$)|site-packages(?=[\\/]|$)).*/s, '')
  return isWithin(written, folder) || isWithin(folder, reach || systemPath().parse(written).root)
}

import { digestOf, PassingSettings, recordsIn, type SettingsTable, textIn, textsIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { AgentWrites } from '@velmora/programs'
import type { ForeignPrograms } from './PreparedGit.ts'

/** That git may run or follow what came with a project. */
export interface Agreement {
  readonly id: string
  readonly folder: string
  /** What was read last, and the digests of everything that was. */
  readonly text: string
  readonly digests: readonly string[]
  readonly createdAt: string
}

const KEY = 'git.agreedPrograms'
/** By folder, what the user read last, also where no answer to it lasts. */
const READ_KEY = 'git.readPrograms'

/** More projects than anybody works in. The oldest answers are forgotten first. */
const MAX_KEPT = 500
const MAX_DIGESTS = 50

/**
 * Remembers what the user agreed to of what projects bring along. An answer holds for one project and exactly what was
 * shown, so a changed hook is asked about again.
 */
export class AgreedPrograms {
  readonly #settings: SettingsTable
  /** Whoever lets an agent write somewhere says so here: an answer doesn't hold for that. */
  readonly writes: AgentWrites

  /** Without a store the answers last as long as this object. */
  constructor(settings: SettingsTable = new PassingSettings()) {
    this.#settings = settings
    this.writes = new AgentWrites(settings)
  }

  list(): readonly Agreement[] {
    return recordsIn({ stored: this.#settings.getSetting(KEY) }, 'stored').map(each => ({
      id: textIn(each, 'id'),
      folder: textIn(each, 'folder'),
      text: textIn(each, 'text'),
      digests: textsIn(each, 'digests'),
      createdAt: textIn(each, 'createdAt'),
    }))
  }

  includes(programs: ForeignPrograms): boolean {
    const digest = this.versionOf(programs)
    if (digest === undefined) return false
    return this.list().some(known => known.folder === programs.folder && known.digests.includes(digest))
  }

  /** What an answer holds for, if it can last: also that no agent has written there since. */
  versionOf(programs: ForeignPrograms): string | undefined {
    const { digest, folder, lasts } = programs
    return lasts ? digestOf([digest, this.writes.stampOf(programs, folder)]) : undefined
  }

  /** What is another one than when the user last agreed to something there, a line for each. */
  changedIn({ folder, text }: Pick<ForeignPrograms, 'folder' | 'text'>): string {
    const before = new Set(this.#read()[folder]?.split('\n'))
    const known = new Set([...before].map(nameIn))
    const changed = text.split('\n').filter(line => !before.has(line) && known.has(nameIn(line)))
    return changed.map(nameIn).join('\n')
  }

  add(programs: ForeignPrograms): void {
    this.#keepRead(programs)
    const digest = this.versionOf(programs)
    if (digest === undefined || this.includes(programs)) return
    const { folder, text } = programs
    const id = `git:${digestOf(folder).slice(0, 32)}`
    const all = this.list()
    const before = all.find(known => known.id === id)?.digests ?? []
    const digests = [...before.filter(known => known !== digest), digest].slice(-MAX_DIGESTS)
    const others = all.filter(known => known.id !== id)
    this.writes.settle(folder)
    this.#keep([...others, { id, folder, text, digests, createdAt: new Date().toISOString() }])
  }

  remove(id: string): void {
    this.#keep(this.list().filter(known => known.id !== id))
  }

  #read(): Readonly<Record<string, string>> {
    const stored = this.#settings.getSetting(READ_KEY)
    return isRecord(stored)
      ? Object.fromEntries(Object.keys(stored).map(folder => [folder, textIn(stored, folder)]))
      : {}
  }

  #keepRead({ folder, text }: ForeignPrograms): void {
    const { [folder]: before, ...others } = this.#read()
    if (before === text) return
    this.#settings.setSetting(
      READ_KEY,
      Object.fromEntries([...Object.entries(others), [folder, text] as const].slice(-MAX_KEPT)),
    )
  }

  #keep(agreements: readonly Agreement[]): void {
    this.#settings.setSetting(
      KEY,
      agreements.slice(-MAX_KEPT).map(agreement => ({ ...agreement, digests: [...agreement.digests] })),
    )
  }
}

/** A line without its version and its kind. */
function nameIn(line: string): string {
  return line.replace(/ \([^()]*, version \w{8}\)$/, '')
}

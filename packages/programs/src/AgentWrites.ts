import { isWithin, PassingSettings, type SettingsTable, systemPath, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { isInstalled, isPlainText } from './isPlainText.ts'
import type { ProgramVersion } from './versionOf.ts'

const KEY = 'programs.agentWrites'
const MAX_PLACES = 500
/** More than anybody would read in a question. */
const MAX_NAMED = 20

/** Where agents have written last. */
interface Written {
  readonly time: string
  readonly kind: 'program' | 'text' | 'folder'
}

/** A file that the user can still read the change of. */
interface Unread {
  /** What was known of the place before. */
  readonly known: Written | undefined
  /** What it held, or null for a new file. */
  readonly before: string | null | undefined
}

type Reach = Pick<ProgramVersion, 'folders' | 'looksFurther' | 'followsTexts'>

/**
 * Remembers where agents have written. What a program loads can't always be read from its files, so an answer that lasts
 * ends with whatever agents write where it may look.
 */
export class AgentWrites {
  readonly #settings: SettingsTable
  /** After a start, what isn't read yet stays so until the user agrees again. */
  readonly #unread = new Map<string, Unread>()

  constructor(settings: SettingsTable = new PassingSettings()) {
    this.#settings = settings
  }

  /**
   * `place` is where links lead. `before` is the text that an agent changes there, or null for a new file, where the user
   * can still read the change.
   */
  add(place: string, before?: string | null): void {
    if (!this.#unread.has(place)) this.#unread.set(place, { known: this.#places().get(place), before })
    this.#set(place, isPlainText(place) ? 'text' : 'program')
  }

  /** Anything may have changed in the folder, so nobody can have read it all. */
  addFolder(folder: string): void {
    for (const place of this.#unread.keys()) if (isWithin(place, folder)) this.#unread.delete(place)
    this.#set(folder, 'folder')
  }

  /** The user has read what a file holds, beside an earlier text of it or, without one, all of it. */
  read(place: string, original: string | null): void {
    const unread = this.#unread.get(place)
    if (!unread) return
    const { known, before } = unread
    const isAll = original === null || (typeof before === 'string' && withPlainEnds(before) === original)
    if (!isAll) return
    this.#unread.delete(place)
    const places = this.#places()
    if (known) places.set(place, known)
    else places.delete(place)
    this.#keep(places)
  }

  /** The user has agreed to what is in a project as it is now. */
  settle(project: string): void {
    for (const place of this.#unread.keys()) if (isWithin(place, project)) this.#unread.delete(place)
  }

  /**
   * Where agents have written what a program may take for its own, with the times: the latest come first. `cwd` is where
   * links lead, too.
   */
  concerning(program: Reach, cwd: string): ReadonlyMap<string, string> {
    const found = [...this.#places()].filter(([place, written]) => concerns(place, written, program, cwd))
    return new Map(
      found
        .sort(([, a], [, b]) => (a.time > b.time ? -1 : 1))
        .slice(0, MAX_NAMED)
        .map(([place, { time }]) => [place, time]),
    )
  }

  /** Another one as soon as agents have written there. */
  stampOf(program: Reach, cwd: string): string {
    const [latest = ''] = this.concerning(program, cwd).values()
    return latest
  }

  /** Later than all others, also where the clock was set back. */
  #set(place: string, kind: Written['kind']): void {
    const places = this.#places()
    const last = Math.max(0, ...[...places.values()].map(({ time }) => Date.parse(time) || 0))
    places.delete(place)
    places.set(place, { time: new Date(Math.max(Date.now(), last + 1)).toISOString(), kind })
    this.#keep(joined(places))
  }

  #keep(places: ReadonlyMap<string, Written>): void {
    this.#settings.setSetting(
      KEY,
      Object.fromEntries([...places].map(([place, { time, kind }]) => [place, { time, kind }])),
    )
  }

  #places(): Map<string, Written> {
    const stored = this.#settings.getSetting(KEY)
    if (!isRecord(stored)) return new Map()
    return new Map(Object.entries(stored).map(([place, written]) => [place, writtenIn(written)]))
  }
}

/** Earlier versions kept the time of each folder alone. */
function writtenIn(stored: unknown): Written {
  if (!isRecord(stored)) return { time: String(stored), kind: 'folder' }
  const kind = (['program', 'text'] as const).find(each => each === stored.kind) ?? 'folder'
  return { time: textIn(stored, 'time'), kind }
}

/** Where too many are known, those in the fullest folder become one: nothing is forgotten. */
function joined(places: ReadonlyMap<string, Written>): ReadonlyMap<string, Written> {
  if (places.size <= MAX_PLACES) return places
  const { dirname } = systemPath()
  const counts = new Map<string, number>()
  for (const place of places.keys()) counts.set(dirname(place), (counts.get(dirname(place)) ?? 0) + 1)
  const [[fullest] = ['']] = [...counts].sort(([a, inA], [b, inB]) => inB - inA || b.length - a.length)
  const inside = [...places].filter(([place]) => isWithin(place, fullest))
  const time =
    inside
      .map(([, written]) => written.time)
      .sort()
      .at(-1) ?? ''
  const others = [...places].filter(([place]) => !isWithin(place, fullest))
  const kind = inside.every(([, written]) => written.kind === 'text') ? 'text' : 'folder'
  return joined(new Map([...others, [fullest, { time, kind }]]))
}

function withPlainEnds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/** A program whose files were all read has changed only when they have: they are compared by themselves. */
function concerns(place: string, { kind }: Written, program: Reach, cwd: string): boolean {
  const { folders, looksFurther, followsTexts } = program
  const { dirname, join } = systemPath()
  const folder = kind === 'folder' ? place : dirname(place)
  // But some of what is installed is run by itself.
  if (!looksFurther)
    return [...folders].some(
      each => isInstalled(join(each, 'x')) && (each === folder || isWithin(each, place)),
    )
  const searched = [...folders, cwd]
  // In other folders, texts are only texts.
  if (kind === 'text')
    return followsTexts && searched.some(each => isWithin(place, each) || isWithin(each, place))
  return searched.some(each => isBeside(folder, each))
}

/**
 * Programs look for more below themselves and in the folders above them. What is installed, or set for programs, counts
 * for everything that lies beside its folder.
 */
function isBeside(written: string, folder: string): boolean {
  const reach = written.replace(/[\\/](?:\.|node_modules(?=[\\/]|$)|site-packages(?=[\\/]|$)).*/s, '')
  return isWithin(written, folder) || isWithin(folder, reach || systemPath().parse(written).root)
}

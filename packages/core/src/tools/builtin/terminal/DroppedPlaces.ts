import { lstat, readdir } from 'node:fs/promises'
import type { DroppedFiles } from '@velmora/git'
import { ifPresent, systemPath } from '@velmora/ground'
import type { ApprovalDetail } from '../../../types/approval.ts'
import type { EarlierFiles } from '../files/EarlierFiles.ts'
import { FATES } from '../files/fates.ts'

/** What programs make and can make again lies in folders of many files; what a person lacks is less. */
const MOST_FILES = 1_000
const MOST_BYTES = 256 * 1_048_576

/** A file, or a folder with all its files. */
interface Dropped {
  /** As the user reads it. */
  readonly name: string
  /** Nothing where there are too many to look at. */
  readonly files: readonly string[] | undefined
  readonly isKept: boolean
}

/** What a git command takes away, and what of it is kept for the user. */
export class DroppedPlaces {
  readonly #earlier: EarlierFiles
  readonly #unknown: readonly Dropped[]
  readonly #changed: readonly Dropped[]

  private constructor(earlier: EarlierFiles, unknown: readonly Dropped[], changed: readonly Dropped[]) {
    this.#earlier = earlier
    this.#unknown = unknown
    this.#changed = changed
  }

  /** `folder` is where the command runs. */
  static async look(
    { unknown, changed }: DroppedFiles,
    folder: string,
    earlier: EarlierFiles,
  ): Promise<DroppedPlaces> {
    const left = { files: MOST_FILES, bytes: MOST_BYTES }
    const all = new Map<string, Dropped>()
    // A single file must not be lost because a folder before it is large.
    const places = [...changed, ...unknown].toSorted((a, b) => Number(isFolder(a)) - Number(isFolder(b)))
    for (const place of places) {
      const files = isFolder(place) ? await filesIn(place, MOST_FILES) : [place]
      const isKept = files !== undefined && (await canKeep(files, left, earlier))
      const name = systemPath().relative(folder, place) || place
      all.set(place, {
        name: isFolder(place)
          ? `${name}/ (${files ? numbered(files.length) : `more than ${numbered(MOST_FILES)}`})`
          : name,
        files,
        isKept,
      })
    }
    const found = (wanted: readonly string[]) => wanted.flatMap(place => all.get(place) ?? [])
    return new DroppedPlaces(earlier, found(unknown), found(changed))
  }

  get canAllBePutBack(): boolean {
    return this.#all.every(({ isKept }) => isKept)
  }

  get details(): readonly ApprovalDetail[] {
    const lost = this.#all.filter(({ isKept }) => !isKept)
    const some = lost.length < this.#all.length
    return [
      ...told(this.#unknown, 'that git doesn’t know'),
      ...told(this.#changed, 'with changes that git doesn’t keep'),
      ...(lost.length > 0 ? [{ label: FATES.gone, value: namesOf(lost) }] : []),
      ...(some ? [{ label: FATES.kept, value: lost.length > 0 ? 'All others' : 'All of it' }] : []),
    ]
  }

  /** Keeps what can be kept for the step that is about to run. Gives what tells afterwards whether there is any. */
  async keep(id: string, isTold: boolean): Promise<() => Promise<boolean>> {
    const files = this.#all.flatMap(({ isKept, files = [] }) => (isKept ? files : []))
    for (const abs of files) await this.#earlier.keep(id, { abs, real: abs }, abs, isTold)
    return async () => {
      let isAnyKept = false
      // What can't be looked at any more stays kept.
      for (const abs of files) if (await this.#earlier.settle(id, abs).catch(() => true)) isAnyKept = true
      return isAnyKept
    }
  }

  get #all(): readonly Dropped[] {
    return [...this.#unknown, ...this.#changed]
  }
}

function told(dropped: readonly Dropped[], which: string): readonly ApprovalDetail[] {
  if (dropped.length === 0) return []
  const count = dropped.reduce((sum, { files }) => sum + (files?.length ?? Number.NaN), 0)
  return [{ label: `${count ? numbered(count) : 'Files'} ${which}`, value: namesOf(dropped) }]
}

function numbered(count: number): string {
  return `${count.toLocaleString('en')} ${count === 1 ? 'file' : 'files'}`
}

function namesOf(dropped: readonly Dropped[]): string {
  return dropped.map(({ name }) => name).join('\n')
}

function isFolder(place: string): boolean {
  return place.endsWith('/')
}

/** All files in a folder, also in those inside it, unless there are more than that. */
async function filesIn(folder: string, most: number): Promise<readonly string[] | undefined> {
  const files: string[] = []
  const folders = [folder]
  for (let next = folders.pop(); next !== undefined; next = folders.pop()) {
    for (const entry of (await ifPresent(readdir(next, { withFileTypes: true }))) ?? []) {
      const place = systemPath().join(next, entry.name)
      if (entry.isDirectory()) folders.push(place)
      else files.push(place)
      if (files.length + folders.length > most) return undefined
    }
  }
  return files
}

/** Takes the room that they need from what is left. */
async function canKeep(
  files: readonly string[],
  left: { files: number; bytes: number },
  earlier: EarlierFiles,
): Promise<boolean> {
  if (files.length > left.files) return false
  let bytes = 0
  for (const file of files) {
    const entry = await ifPresent(lstat(file))
    bytes += entry?.size ?? 0
    if (bytes > left.bytes || (entry && !(await earlier.canKeep(entry)))) return false
  }
  left.files -= files.length
  left.bytes -= bytes
  return true
}

import { numberIn, parseRecord, textIn } from '@velmora/ground'

const DAY_MS = 24 * 3_600_000
export const KEPT_MS = 30 * DAY_MS
export const FOR_THE_USER_ALONE = 0o600

/** What a file held before a step replaced or deleted it. */
export interface EarlierFile {
  /** The call of the step. */
  readonly id: string
  readonly path: string
  /** Where links led from there. */
  readonly place: string
  readonly keptAt: string
  /** The name under which the bytes lie: of a link, where it led. */
  readonly content: string
  readonly isLink: boolean
  readonly permissions: number
  /** When the file itself was last changed. */
  readonly changedAt: string
  /** The user was told that it can be put back. */
  readonly isTold: boolean
  /** It was put back. */
  readonly isBack: boolean
  /** That took the place of something else, which is kept in its stead. */
  readonly canUndo: boolean
  /** The version of what was put in its place: by the step, or by putting it back. */
  readonly left?: string | undefined
}

/** All that is kept for one step. */
export interface KeptForStep {
  readonly files: number
  readonly isBack: boolean
  readonly canUndo: boolean
  readonly until: Date
}

export function earlierFileIn(text: string): EarlierFile | undefined {
  const read = parseRecord(text)
  if (!read || !textIn(read, 'content')) return undefined
  return {
    id: textIn(read, 'id'),
    path: textIn(read, 'path'),
    place: textIn(read, 'place'),
    keptAt: textIn(read, 'keptAt'),
    content: textIn(read, 'content'),
    isLink: read.isLink === true,
    permissions: numberIn(read, 'permissions') ?? FOR_THE_USER_ALONE,
    changedAt: textIn(read, 'changedAt'),
    isTold: read.isTold === true,
    isBack: read.isBack === true,
    canUndo: read.canUndo === true,
    left: textIn(read, 'left') || undefined,
  }
}

export function untilOf({ keptAt }: EarlierFile): Date {
  return new Date(Date.parse(keptAt) + KEPT_MS)
}

/** Of all that is kept for one step, the latest first. */
export function together(files: readonly EarlierFile[]): KeptForStep | undefined {
  const oldest = files.at(-1)
  return (
    oldest && {
      files: files.length,
      isBack: files.every(({ isBack }) => isBack),
      canUndo: files.every(({ canUndo }) => canUndo),
      until: untilOf(oldest),
    }
  )
}

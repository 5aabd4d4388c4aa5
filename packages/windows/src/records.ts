import type { JsonRecord } from '@velmora/ground'

/** A window as the helper tells of it. It may tell more, which goes into the tools' data. */
export interface HelperWindow {
  readonly hwnd: string
  /** The file name of its program. */
  readonly processName?: string
  readonly title: string
  readonly className: string
  /** The class of the control in it that takes the keys. */
  readonly focusClass?: string
  readonly minimized: boolean
  readonly record: JsonRecord
}

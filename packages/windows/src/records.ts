import type { JsonRecord } from '@velmora/ground'

/** A window as the helper tells of it. It may tell more, which goes into the tools' data. */
export interface HelperWindow {
  readonly hwnd: string
  /** The file name of its program. */
  readonly processName?: string
  readonly title: string
  readonly className: string
  readonly minimized: boolean
  readonly record: JsonRecord
}

/** What is in front at one moment. Null is what the system doesn't tell. */
export interface ForegroundSample {
  readonly locked: boolean
  /** Since the last key press or movement of the mouse. */
  readonly idleMs: number | null
  readonly processName: string | null
  readonly title: string | null
}

export interface ForegroundSampler {
  sample(): Promise<ForegroundSample>
  /** The next sample starts anew. */
  close(): Promise<void>
}

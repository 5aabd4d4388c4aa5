import type { Rect } from '../platform.ts'

/** How an ordinary window is to appear. */
export interface Look {
  readonly resizable: boolean
  /** In device pixels. */
  readonly minimum: readonly [width: number, height: number]
  /** The window that this one asks something about. */
  readonly over: SystemWindow | null
  /** Without a place of its own, the window goes where the system puts it. */
  readonly placed: boolean
}

/**
 * A window of the browser as the desktop has it. It begins put aside, where nobody sees it; there it can stay, as a strip
 * above all other windows, or it can appear as an ordinary one.
 */
export interface SystemWindow {
  /** The system's number for it. */
  readonly id: number
  /** Shows an ordinary window, for the first time or again after `leaveTaskbar`. */
  appear(look: Look, focus: boolean): Promise<void>
  /** A minimised window is then as good as closed: only the application can bring it back. */
  leaveTaskbar(): Promise<void>
  activate(): Promise<void>
  /** Whether the user works in it. */
  isActive(): Promise<boolean>
  /** Shows a strip at the place that it has by now. It never takes the focus. */
  appearAbove(): Promise<void>
  /** Leaves of a strip only its page, at this place in device pixels. */
  trim(place: Rect): Promise<void>
  /** The strip's page rests then. */
  restAside(): Promise<void>
  /** Lets clicks reach what lies below. */
  passClicks(on: boolean): Promise<void>
  /** Where the pointer is on the screen, in device pixels. */
  pointer(): Promise<readonly [x: number, y: number]>
  /** False where the desktop has no place for marks. */
  setBadge(png: Uint8Array | null, text: string): Promise<boolean>
}

/** Takes hold of the browser's windows before they appear. */
export interface SystemWindows {
  isAvailable(): Promise<boolean>
  /**
   * Runs what makes the browser open a window for a page of this host, and gives that window, put aside where nobody
   * sees it. Null where that can't be done.
   */
  claim(host: string, open: () => Promise<void>): Promise<SystemWindow | null>
}

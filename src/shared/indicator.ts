/** What the control indicator shows: the task that holds the mouse and keyboard. */
export interface IndicatorState {
  readonly title: string
  /** The stop shortcut's label, or null while it is not registered. */
  readonly shortcut: string | null
}

/** The object `indicator` in the indicator page's global scope. */
export interface IndicatorBridge {
  /** Pauses the task that holds the mouse and keyboard. */
  stop(): Promise<void>
  setInteractive(interactive: boolean): void
  onState(listener: (state: IndicatorState) => void): () => void
}

export const STOP_CHANNEL = 'indicator:stop'
export const INTERACTIVE_CHANNEL = 'indicator:interactive'
export const STATE_CHANNEL = 'indicator:state'

/** Ids of the elements that the shell reads from the indicator page. */
export const INDICATOR_IDS = { title: 'task-title', shortcut: 'stop-shortcut', stop: 'stop-button' } as const

import type { ChatMode, UnsavedText } from '../../src/shared/bridge/index.ts'
import type { AgentEdit } from './files/OpenFiles.ts'

/** What the panels of the workbench may do with it, and through it with each other. */
export interface WorkbenchApi {
  /** Shows a file, at a line if one is given. Fails when the file can't be read. */
  open(path: string, line?: number): Promise<void>
  /** Shows a text for the user to accept or undo, against an earlier one; null when the file has none. */
  review(path: string, proposed: string, original: string | null, label: string): Promise<void>
  /** Shows the user's own text against an earlier one: null when the file has none. */
  look(path: string, original: string | null, label: string): Promise<void>
  /**
   * Shows what a change makes of the text as the user sees it, for them to accept or undo; the change is given null for
   * a file that isn't there.
   */
  propose(path: string, change: (present: string | null) => string, label: string): Promise<void>
  reloadIfClean(path: string): Promise<void>
  /** Lets open files follow an item that was renamed. */
  renamed(from: string, to: string): void
  /** Takes in what the agent did to a file, also beside what the user has typed there. */
  followEdit(edit: AgentEdit): Promise<void>
  activePath(): string | null
  /** What open files hold that the disk doesn’t. */
  unsavedTexts(): readonly UnsavedText[]
  /** Saves what the user has typed, before something works with the files. Gives false when some is still unsaved. */
  saveAll(): Promise<boolean>
  selection(): string
  /** Counted from 1. */
  cursorLine(): number
  /** Runs what the user sees: their text is saved first. */
  runInTerminal(command: string, label: string): void
  /** With the run, if one is given. */
  showTerminal(runId?: string): void
  askAi(text: string, mode: ChatMode): void
  /** Leads the keyboard to where the user writes to the assistant. */
  writeToAi(): void
  /** Asks the user in a dialog; true when they agree. */
  confirm(question: string, action: string): Promise<boolean>
}

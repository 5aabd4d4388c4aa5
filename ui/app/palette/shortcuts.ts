export interface Shortcut {
  readonly keys: readonly string[]
  readonly text: string
}

/** The page's own shortcuts; hints read "Ctrl" on every system. */
export const SHORTCUTS: readonly Shortcut[] = [
  { keys: ['Ctrl', 'K'], text: 'Command palette: every screen, setting and action' },
  { keys: ['Ctrl', 'N'], text: 'New task' },
  { keys: ['Ctrl', '1'], text: 'Home' },
  { keys: ['Ctrl', '2'], text: 'Activity' },
  { keys: ['Ctrl', ','], text: 'Settings' },
  { keys: ['Ctrl', 'B'], text: 'Show or hide the sidebar' },
  { keys: ['Ctrl', '/'], text: 'These shortcuts' },
  { keys: ['Enter'], text: 'Run the task in Home’s box' },
  { keys: ['Shift', 'Enter'], text: 'A new line in Home’s box' },
  { keys: ['Esc'], text: 'Close, go back from a task, or one step back in the welcome' },
]

/** Those of the code workspace, beside the editor's usual ones. */
export const CODE_SHORTCUTS: readonly Shortcut[] = [
  { keys: ['Ctrl', 'P'], text: 'Open any file' },
  { keys: ['Ctrl', 'Tab'], text: 'The file used before; further back while Ctrl is held' },
  { keys: ['Ctrl', 'PageDown'], text: 'The next tab; PageUp for the one before' },
  { keys: ['Ctrl', 'S'], text: 'Save the file' },
  { keys: ['Ctrl', 'W'], text: 'Close the file' },
  { keys: ['Ctrl', 'F'], text: 'Find in the file' },
  { keys: ['Ctrl', 'Shift', 'F'], text: 'Search in all files' },
  { keys: ['Ctrl', 'G'], text: 'Go to a line' },
  { keys: ['Ctrl', '`'], text: 'To the terminal, and back' },
  { keys: ['Ctrl', 'W'], text: 'In the terminal’s line: delete the word before the cursor' },
  { keys: ['Ctrl', 'Shift', 'I'], text: 'To the assistant, and back' },
  { keys: ['Ctrl', 'K'], text: 'Edit with AI, in the editor' },
  { keys: ['Ctrl', 'L'], text: 'Send the selection to the assistant' },
  { keys: ['Ctrl', 'Alt', 'B'], text: 'Show or hide the side panel' },
]

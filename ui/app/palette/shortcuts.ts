/** The page's own shortcuts; hints read "Ctrl" on every system. */
export const SHORTCUTS: readonly { readonly keys: readonly string[]; readonly text: string }[] = [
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

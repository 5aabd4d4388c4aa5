/** Tasks to begin with; the welcome starts the first one from the same list. */
export const EXAMPLE_TASKS = [
  {
    label: 'What’s new in Downloads',
    text: 'Tell me what is in my Downloads folder, newest first',
    uses: 'Reads one folder. Asks before it opens that folder the first time.',
  },
  {
    label: 'A test note in Notepad',
    text: "Open Notepad and write a short test note — don't save it",
    uses: 'Takes the mouse and keyboard for a moment. Asks before it opens Notepad the first time.',
  },
  {
    label: 'Headlines from example.com',
    text: 'Collect the headlines from example.com into a table',
    uses: 'Uses its own browser, not yours. Asks before it visits the site the first time.',
  },
] as const

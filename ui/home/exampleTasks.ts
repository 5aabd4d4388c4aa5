import { useAppValue } from '../store/useAppStore.ts'

/** Tasks to begin with, on the home screen and in the welcome: those that this computer can do. */
export function useExampleTasks() {
  const onWindows = useAppValue('info')?.platform === 'win32'
  return onWindows ? EXAMPLE_TASKS : EXAMPLE_TASKS.filter(task => task !== NOTEPAD)
}

const NOTEPAD = {
  label: 'A test note in Notepad',
  text: "Open Notepad and write a short test note — don't save it",
  uses: 'Takes the mouse and keyboard for a moment. Asks before it opens Notepad the first time.',
}

const EXAMPLE_TASKS = [
  {
    label: 'What’s new in Downloads',
    text: 'Tell me what is in my Downloads folder, newest first',
    uses: 'Reads one folder. Asks before it opens that folder the first time.',
  },
  NOTEPAD,
  {
    label: 'Headlines from example.com',
    text: 'Collect the headlines from example.com into a table',
    uses: 'Uses its own browser, not yours. Asks before it visits the site the first time.',
  },
]

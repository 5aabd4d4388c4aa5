import type { View } from '../../src/shared/route.ts'
import type { PaletteEntry } from './palette/entries.ts'

interface Page {
  /** In the title bar. */
  readonly title: string
  /** In the window's title, where that says more. */
  readonly windowTitle?: string
  /** How the palette leads there; null for what opens from elsewhere, as a section of the settings does. */
  readonly palette: Pick<PaletteEntry, 'label' | 'keywords' | 'aside'> | null
}

/** What each view is called, in the order of the palette. */
export const PAGES: Readonly<Record<View, Page>> = {
  home: { title: '', palette: { label: 'Home', aside: 'Ctrl+1' } },
  code: {
    title: 'Code',
    palette: { label: 'Code', keywords: 'code editor ide program develop files terminal agent' },
  },
  models: {
    title: 'Models',
    palette: {
      label: 'Models',
      keywords: 'model download gpu share serve try marketplace performance speed',
    },
  },
  now: {
    title: 'Activity',
    windowTitle: 'Now · Activity',
    palette: { label: 'Activity: Now', keywords: 'running tasks active', aside: 'Ctrl+2' },
  },
  needs: {
    title: 'Activity',
    windowTitle: 'Needs you · Activity',
    palette: { label: 'Activity: Needs you', keywords: 'approvals questions waiting' },
  },
  done: {
    title: 'Activity',
    windowTitle: 'Done · Activity',
    palette: { label: 'Activity: Done', keywords: 'finished history completed' },
  },
  profile: { title: 'Your profile', palette: { label: 'Your profile' } },
  council: {
    title: 'AI Council',
    palette: { label: 'AI Council', keywords: 'council models debate compare verdict' },
  },
  api: { title: 'API', palette: { label: 'API', keywords: 'api keys endpoint openai developer' } },
  task: { title: '', windowTitle: 'Task', palette: null },
  agents: { title: 'Agents', palette: null },
  schedules: { title: 'Schedules', palette: null },
  connections: { title: 'Connections', palette: null },
  settings: { title: 'Settings', palette: null },
}

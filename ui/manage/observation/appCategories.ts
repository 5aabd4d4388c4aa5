import type { ObservationCategory } from '@velmora/core/types'

/** The kinds of programs, in the order in which they are shown. */
export const APP_CATEGORY_LABELS: Readonly<Record<ObservationCategory, string>> = {
  documents: 'Documents',
  spreadsheets: 'Spreadsheets',
  presentations: 'Presentations',
  email: 'Email',
  chat: 'Chat',
  meetings: 'Meetings',
  browser: 'Web browser',
  development: 'Programming',
  terminal: 'Terminal',
  design: 'Design',
  files: 'Files and folders',
  media: 'Music and video',
  games: 'Games',
  other: 'Other programs',
}

import type { ToolCategory } from '@velmora/core/types'

/** What the page calls each family of tools. */
export const CATEGORY_LABELS: Readonly<Record<ToolCategory, string>> = {
  desktop: `${process.platform === 'win32' ? 'Windows apps' : 'Apps'} (mouse and keyboard)`,
  browser: 'Web browser (its own profile)',
  files: 'Files in allowed folders',
  terminal: 'Approved terminal programs',
  task: 'Task control',
  agents: 'Other agents',
  memory: 'Its own memory (saving asks first)',
  connection: 'Connected services',
}

import type { ChatMode } from '../../../src/shared/bridge/index.ts'

interface EmptyTalk {
  readonly title: string
  readonly hint: string
  readonly ideas: readonly string[]
}

/** What an empty conversation offers. */
export function emptyTalk(mode: ChatMode, fileOpen: boolean): EmptyTalk {
  if (mode === 'agent') return AGENT
  return { ...ASK, ideas: fileOpen ? FILE_IDEAS : PROJECT_IDEAS }
}

const AGENT: EmptyTalk = {
  title: 'The agent works in your project',
  hint: 'It reads, edits and runs things itself, asks before commands, and every change that it makes to a file itself can be reviewed or undone.',
  ideas: [
    'Add tests for the open file and make them pass',
    'Find and fix the bug in this project',
    'Build a landing page with a contact form',
    'Refactor the open file for readability',
  ],
}

const ASK = {
  title: 'Ask anything about your code',
  hint: 'It sees the open file and selection. Proposed changes open as a diff you accept.',
}

const FILE_IDEAS = [
  'Explain the open file',
  'How could this code be faster?',
  'Find possible bugs in this file',
  'Write a README for this project',
]

const PROJECT_IDEAS = [
  'Explain this project: what it is and how it is laid out',
  'Where should I start reading this code?',
  'Write a README for this project',
  'What could be improved in this project?',
]

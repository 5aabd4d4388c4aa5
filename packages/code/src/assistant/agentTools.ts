import type { CodeToolSpec } from '../models/conversation.ts'

const string = { type: 'string' }

/** What the agent may do, in the words that the model reads. */
export const AGENT_TOOLS: readonly CodeToolSpec[] = [
  spec(
    'list_files',
    'List the files and folders in a folder of the project (relative path; "" for the top).',
    { dir: string },
    [],
  ),
  spec(
    'read_file',
    'Read a text file of the project. Optionally only some lines.',
    { path: string, start_line: { type: 'integer' }, end_line: { type: 'integer' } },
    ['path'],
  ),
  spec(
    'search',
    'Search the project for text; returns matching lines with their file and line number.',
    { query: string, regex: { type: 'boolean' } },
    ['query'],
  ),
  spec(
    'edit_file',
    'Replace one exact piece of text in a file with new text. old_text must appear exactly once; include enough surrounding lines to make it unique.',
    { path: string, old_text: string, new_text: string },
    ['path', 'old_text', 'new_text'],
  ),
  spec(
    'write_file',
    'Create a file, or replace a whole file, with this content.',
    { path: string, content: string },
    ['path', 'content'],
  ),
  spec(
    'run_command',
    'Run a shell command in the project folder (tests, builds, installs, scripts) and get its output. Do not start servers that never exit.',
    { command: string },
    ['command'],
  ),
]

function spec(
  name: string,
  description: string,
  properties: CodeToolSpec['parameters'],
  required: readonly string[],
): CodeToolSpec {
  return { name, description, parameters: { type: 'object', properties, required } }
}

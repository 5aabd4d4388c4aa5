import { isRecord } from '@velmora/ground/json'
import { InvalidInput, oneOf, record2, str } from '@velmora/ground/validate'
import { chatIdOf, modelKey, relPath } from '../inputs.ts'
import {
  type ChatContext,
  type ChatMessage,
  CODE_LIMITS,
  type CodeChatInput,
  type InlineEditInput,
  type UnsavedText,
} from '../types/index.ts'

/** As much as the editor opens. */
const MAX_OPEN_TEXT = 2 * 1024 * 1024
const MAX_MESSAGES = 80
const MAX_FILES = 12

export function parseChat(input: unknown): CodeChatInput {
  const fields = record2(input, 'The chat', ['mode', 'messages', 'model', 'context', 'autoRun'])
  const mode = oneOf(fields.mode, 'The mode', ['ask', 'agent'])
  const { messages } = fields
  if (!Array.isArray(messages) || messages.length < 1 || messages.length > MAX_MESSAGES)
    throw new InvalidInput(`The conversation must have 1 to ${MAX_MESSAGES} messages.`)
  return {
    mode,
    messages: messages.map(parseMessage),
    model: modelKey(fields.model),
    context: isRecord(fields.context) ? parseContext(fields.context) : {},
    autoRun: fields.autoRun === true,
  }
}

function parseMessage(input: unknown): ChatMessage {
  const { role, content, chatId } = record2(input, 'A message', ['role', 'content', 'chatId'])
  return {
    role: oneOf(role, 'The role', ['user', 'assistant']),
    content: longText(content, 'A message'),
    ...(chatId !== undefined && { chatId: chatIdOf(chatId) }),
  }
}

/** What isn't as it should be is left out; the question stands without it. */
function parseContext(input: unknown): ChatContext {
  const names = ['activeFile', 'selection', 'cursorLine', 'files', 'unsaved'] as const
  const { activeFile, selection, cursorLine, files, unsaved } = record2(input, 'The context', names)
  return {
    ...(isSomeText(activeFile) && { activeFile: relPath(activeFile) }),
    ...(isSomeText(selection) && { selection: longText(selection, 'The selection') }),
    ...(typeof cursorLine === 'number' && Number.isInteger(cursorLine) && { cursorLine }),
    ...(Array.isArray(files) && { files: files.slice(0, MAX_FILES).map(file => relPath(file)) }),
    ...(Array.isArray(unsaved) && { unsaved: unsaved.slice(0, MAX_FILES).map(parseUnsaved) }),
  }
}

function parseUnsaved(input: unknown): UnsavedText {
  const { path, text } = record2(input, 'An open file', ['path', 'text'])
  return { path: relPath(path), text: str(text, 'An open file', { min: 0, max: MAX_OPEN_TEXT, trim: false }) }
}

export function parseInline(input: unknown): InlineEditInput {
  const names = ['path', 'instruction', 'selection', 'before', 'after', 'model'] as const
  const fields = record2(input, 'The edit', names)
  return {
    path: relPath(fields.path),
    instruction: str(fields.instruction, 'The instruction', { max: CODE_LIMITS.instruction }),
    selection: longText(fields.selection, 'The selection'),
    before: longText(fields.before, 'The code before'),
    after: longText(fields.after, 'The code after'),
    model: modelKey(fields.model),
  }
}

function isSomeText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

function longText(value: unknown, name: string): string {
  return str(value, name, { min: 0, max: CODE_LIMITS.message, trim: false })
}

import { bool, InvalidInput, record2, str } from '@velmora/ground/validate'
import type { Workspace } from '../files/Workspace.ts'
import { chatIdOf, modelKey, relPath } from '../inputs.ts'
import type { CodeModels } from '../models/CodeModels.ts'
import type { Answers } from '../operations.ts'
import type { Assistant } from './Assistant.ts'
import { parseChat, parseInline } from './assistantInput.ts'
import type { Completion } from './Completion.ts'
import type { OpenRequests } from './OpenRequests.ts'

interface Collaborators {
  readonly workspace: () => Workspace | undefined
  readonly models: CodeModels
  readonly assistant: Assistant
  readonly requests: OpenRequests
  readonly completion: Completion
}

type AssistantOperation =
  | 'models'
  | 'useModel'
  | 'chat'
  | 'inlineEdit'
  | 'commitMessage'
  | 'cancel'
  | 'approve'
  | 'unstage'
  | 'complete'

/** The models, and what they do for the user. */
export function assistantOperations({
  workspace,
  models,
  assistant,
  requests,
  completion,
}: Collaborators): Answers<AssistantOperation> {
  return {
    models: () => models.list(),
    async useModel(input) {
      const { key } = record2(input, 'The model', ['key'])
      await models.useModel(modelKey(key))
      return models.list()
    },
    async chat(input) {
      return { chatId: await assistant.chat(parseChat(input), workspace()) }
    },
    async inlineEdit(input) {
      return { chatId: await assistant.inlineEdit(parseInline(input)) }
    },
    async commitMessage(input) {
      const { model } = record2(input, 'The message', ['model'])
      const project = workspace()
      if (!project) throw new InvalidInput('Open a folder first.')
      return { chatId: await assistant.commitMessage(modelKey(model), project) }
    },
    cancel(input) {
      const { chatId } = record2(input, 'The request', ['chatId'])
      requests.cancel(chatIdOf(chatId))
      return null
    },
    approve(input) {
      const fields = record2(input, 'The answer', ['chatId', 'toolId', 'allow'])
      const chatId = chatIdOf(fields.chatId)
      const answer = requests.waiting(chatId, str(fields.toolId, 'The step', { max: 120 }))
      answer?.(bool(fields.allow, 'The answer'))
      return null
    },
    async unstage(input) {
      const { chatId, path } = record2(input, 'The file', ['chatId', 'path'])
      const project = workspace()
      if (project) await assistant.staged.restore(chatIdOf(chatId), project, relPath(path))
      return null
    },
    async complete(input) {
      const fields = record2(input, 'The completion', ['path', 'prefix', 'suffix'])
      const prefix = str(fields.prefix, 'The text before', { min: 0, max: 40_000, trim: false })
      const suffix = str(fields.suffix, 'The text after', { min: 0, max: 20_000, trim: false })
      return { text: await completion.complete(prefix, suffix) }
    },
  }
}

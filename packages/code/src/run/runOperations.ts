import type { AgreedPrograms } from '@velmora/git'
import { record2, str } from '@velmora/ground/validate'
import type { Workspace } from '../files/Workspace.ts'
import { relPath, runIdOf } from '../inputs.ts'
import type { Answers } from '../operations.ts'
import { detectTasks } from '../project/detectTasks.ts'
import { gitCommit, gitOriginal, gitStatus, lookAtGit } from '../project/git.ts'
import { MAX_DRAFT } from './AskProgram.ts'
import type { Runner } from './Runner.ts'
import { withPython } from './withPython.ts'

interface Collaborators {
  /** The open project, or a refusal. */
  readonly need: () => Workspace
  readonly runner: Runner
  /** What the user agreed to that git runs in a project. */
  readonly agreed: AgreedPrograms
}

type RunOperation = 'run' | 'input' | 'answer' | 'kill' | 'tasks' | 'git' | 'gitOriginal' | 'gitCommit'

/** Commands in the open project, and its git repository. */
export function runOperations({ need, runner, agreed }: Collaborators): Answers<RunOperation> {
  return {
    async run(input) {
      const fields = record2(input, 'The command', ['command', 'label'])
      const command = await withPython(str(fields.command, 'The command', { max: 4_000 }))
      const label = fields.label === undefined ? undefined : str(fields.label, 'The label', { max: 120 })
      const { runId } = runner.start(command, need().root, { label, mayAsk: true })
      return { runId }
    },
    async input(input) {
      const fields = record2(input, 'The input', ['runId', 'data'])
      const runId = runIdOf(fields.runId)
      await runner.input(runId, str(fields.data, 'The input', { min: 0, max: 20_000, trim: false }))
      return null
    },
    async answer(input) {
      const { runId, questionId, text } = record2(input, 'The answer', ['runId', 'questionId', 'text'])
      const id = str(questionId, 'The question', { max: 40 })
      const answer = text === null ? null : str(text, 'The answer', { min: 0, max: MAX_DRAFT, trim: false })
      await runner.answer(runIdOf(runId), id, answer)
      return null
    },
    async kill(input) {
      const { runId } = record2(input, 'The command', ['runId'])
      await runner.kill(runIdOf(runId))
      return null
    },
    tasks: () => detectTasks(need().root),
    git: () => lookAtGit(need().root),
    async gitOriginal(input) {
      const { path } = record2(input, 'The file', ['path'])
      const workspace = need()
      const name = workspace.rel(workspace.resolve(relPath(path)))
      return { content: await gitOriginal(workspace.root, name) }
    },
    async gitCommit(input) {
      const { message, read } = record2(input, 'The commit', ['message', 'read'])
      const workspace = need()
      const text = str(message, 'The message', { max: 2_000 })
      const question = read === undefined ? undefined : str(read, 'The question', { max: 64 })
      await workspace.finish()
      const { root } = workspace
      return (await gitCommit(root, text, { runner, agreed }, question)) ?? gitStatus(root)
    },
  }
}

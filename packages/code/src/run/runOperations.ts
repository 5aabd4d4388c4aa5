import { record2, str } from '@velmora/ground/validate'
import type { Workspace } from '../files/Workspace.ts'
import { relPath, runIdOf } from '../inputs.ts'
import type { Answers } from '../operations.ts'
import { detectTasks } from '../project/detectTasks.ts'
import { gitCommit, gitOriginal, gitStatus } from '../project/git.ts'
import type { Runner } from './Runner.ts'

interface Collaborators {
  /** The open project, or a refusal. */
  readonly need: () => Workspace
  readonly runner: Runner
}

type RunOperation = 'run' | 'input' | 'kill' | 'tasks' | 'git' | 'gitOriginal' | 'gitCommit'

/** Commands in the open project, and its git repository. */
export function runOperations({ need, runner }: Collaborators): Answers<RunOperation> {
  return {
    run(input) {
      const fields = record2(input, 'The command', ['command', 'label'])
      const command = str(fields.command, 'The command', { max: 4_000 })
      const label = fields.label === undefined ? undefined : str(fields.label, 'The label', { max: 120 })
      const { runId } = runner.start(command, need().root, label)
      return { runId }
    },
    async input(input) {
      const fields = record2(input, 'The input', ['runId', 'data'])
      const runId = runIdOf(fields.runId)
      await runner.input(runId, str(fields.data, 'The input', { min: 0, max: 20_000, trim: false }))
      return null
    },
    async kill(input) {
      const { runId } = record2(input, 'The command', ['runId'])
      await runner.kill(runIdOf(runId))
      return null
    },
    tasks: () => detectTasks(need().root),
    git: () => gitStatus(need().root),
    async gitOriginal(input) {
      const { path } = record2(input, 'The file', ['path'])
      const workspace = need()
      const name = workspace.rel(workspace.resolve(relPath(path)))
      return { content: await gitOriginal(workspace.root, name) }
    },
    async gitCommit(input) {
      const { message } = record2(input, 'The commit', ['message'])
      const { root } = need()
      await gitCommit(root, str(message, 'The message', { max: 2_000 }), runner)
      return gitStatus(root)
    },
  }
}

import type { Workspace } from '../files/Workspace.ts'
import { restoreStaged, type StagedChanges, stagedChanges } from '../project/staged.ts'

/** Nobody takes back what more answers than these have followed. */
const MAX_KEPT = 24

/** What was staged in git before each answer's commands, so that undoing a change undoes that as well. */
export class StagedBefore {
  readonly #answers = new Map<string, StagedChanges>()

  /** To be called before each command of an answer; the first counts. */
  async note(chatId: string, { root }: Workspace): Promise<void> {
    if (this.#answers.has(chatId)) return
    this.#answers.set(chatId, await stagedChanges(root))
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > MAX_KEPT && oldest !== undefined) this.#answers.delete(oldest)
  }

  async restore(chatId: string, workspace: Workspace, path: string): Promise<void> {
    const before = this.#answers.get(chatId)
    const file = workspace.rel(workspace.resolve(path, true))
    if (before) await restoreStaged(workspace.root, file, before)
  }
}

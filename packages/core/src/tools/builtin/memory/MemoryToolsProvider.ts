import type { Redactor } from '@velmora/ground'
import type { SqliteStore } from '../../../store/SqliteStore.ts'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { memoryRecall, recall } from './recall.ts'
import { memorySave, save } from './save.ts'

/** What agents remember from one task to the next. */
export class MemoryToolsProvider extends BuiltInProvider {
  readonly id = 'memory'
  readonly title = 'Agent memory'
  protected readonly detail = 'Built in'
  protected readonly tools = [memoryRecall, memorySave]
  readonly #memory: { readonly store: SqliteStore; readonly redactor: Redactor }

  constructor(memory: { readonly store: SqliteStore; readonly redactor: Redactor }) {
    super()
    this.#memory = memory
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    if (name === memoryRecall.name) return recall(this.#memory.store, input, ctx)
    if (name === memorySave.name) return save(this.#memory, input, ctx)
    return refusal(`Unknown memory tool "${name}".`)
  }
}

import { messageOf } from '@velmora/ground'
import type { OwnData } from '../../../policy/ownData.ts'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { filesDelete } from './filesDelete.ts'
import { filesList } from './filesList.ts'
import { filesRead } from './filesRead.ts'
import { filesSearch } from './filesSearch.ts'
import { filesWrite } from './filesWrite.ts'
import { pathOf } from './fileTool.ts'
import { guardEntry, guardPath } from './guardPath.ts'
import { holdPlace } from './heldPath.ts'

const TOOLS = [filesList, filesRead, filesWrite, filesDelete, filesSearch]

/** Files and folders, always inside what the task may use. */
export class FilesProvider extends BuiltInProvider {
  readonly id = 'files'
  readonly title = 'Files'
  protected readonly detail = 'Built-in sandboxed file access'
  protected readonly tools = TOOLS.map(tool => tool.descriptor)
  readonly #ownData: OwnData | undefined

  constructor(ownData?: OwnData) {
    super()
    this.#ownData = ownData
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = TOOLS.find(({ descriptor }) => descriptor.name === name)
    if (!tool) return refusal(`Unknown file tool "${name}".`)
    const guard = () => (tool.ofLinks ? guardEntry : guardPath)(pathOf(input), ctx.grants, this.#ownData)
    const path = await guard()
    if (!path.ok) return refusal(path.error)
    const held = await holdPlace(path.real)
    if (!held) return refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    // A drive on the network can take minutes to answer, and nobody expects anything to happen after the stop.
    try {
      if (ctx.signal.aborted) return refusal('Stopped before anything was done.')
      const result = await tool.run(path.abs, input, ctx, held.at)
      // Where a place can't be held, nothing is shown of what has taken its name.
      const isStill = !tool.descriptor.readOnly || (await guard()).ok
      return isStill ? result : refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    } catch (error) {
      const reason = messageOf(error).replaceAll(held.at, path.abs)
      return refusal(`Could not ${tool.verb} "${path.abs}": ${reason}`)
    } finally {
      await held.release()
    }
  }
}

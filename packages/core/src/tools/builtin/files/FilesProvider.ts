import { messageOf } from '@velmora/ground'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { filesDelete } from './filesDelete.ts'
import { filesList } from './filesList.ts'
import { filesRead } from './filesRead.ts'
import { filesSearch } from './filesSearch.ts'
import { filesWrite } from './filesWrite.ts'
import { pathOf } from './fileTool.ts'
import { guardPath } from './guardPath.ts'

const TOOLS = [filesList, filesRead, filesWrite, filesDelete, filesSearch]

/** Files and folders, always inside what the task may use. */
export class FilesProvider extends BuiltInProvider {
  readonly id = 'files'
  readonly title = 'Files'
  protected readonly detail = 'Built-in sandboxed file access'
  protected readonly tools = TOOLS.map(tool => tool.descriptor)

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = TOOLS.find(({ descriptor }) => descriptor.name === name)
    if (!tool) return refusal(`Unknown file tool "${name}".`)
    const path = await guardPath(pathOf(input), ctx.grants)
    if (!path.ok) return refusal(path.error)
    // A drive on the network can take minutes to answer, and nobody expects anything to happen after the stop.
    if (ctx.signal.aborted) return refusal('Stopped before anything was done.')
    try {
      return await tool.run(path.abs, input, ctx)
    } catch (error) {
      return refusal(`Could not ${tool.verb} "${path.abs}": ${messageOf(error)}`)
    }
  }
}

import { isMissing, messageOf } from '@velmora/ground'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { ForeseeContext, Foresight, ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { filesDelete } from './filesDelete.ts'
import { filesList } from './filesList.ts'
import { filesRead } from './filesRead.ts'
import { filesSearch } from './filesSearch.ts'
import { filesWrite } from './filesWrite.ts'
import { type FileTool, pathOf } from './fileTool.ts'
import { foreseenPlace } from './foreseenPlace.ts'
import { guardEntry, guardPath, type PathRules } from './guardPath.ts'
import { holdPlace } from './heldPath.ts'

const TOOLS = [filesList, filesRead, filesWrite, filesDelete, filesSearch]

/** Files and folders, always inside what the task may use. */
export class FilesProvider extends BuiltInProvider {
  readonly id = 'files'
  readonly title = 'Files'
  protected readonly detail = 'Built-in sandboxed file access'
  protected readonly tools = TOOLS.map(tool => tool.descriptor)
  readonly #rules: PathRules | undefined

  constructor(rules?: PathRules) {
    super()
    this.#rules = rules
  }

  async foresee(name: string, input: ToolInput, ctx: ForeseeContext): Promise<Foresight> {
    const tool = toolNamed(name)
    if (!tool) return { possible: true }
    const place = foreseenPlace(pathOf(input), await this.#guard(tool, input, ctx))
    if (!place.canLook) return place.foresight
    const { path, isAllowed } = place
    const check = tool.check(path, input, path)
    const result = isAllowed && (await check.catch(error => failed(tool, path, error)))
    if (result) return { possible: false, result }
    const problem = await check.then(result => result && (result.error ?? NOTHING), problemOf)
    const notes = problem ? [{ label: 'Note', value: problem }] : []
    const { action, details = [] } = (await tool.foresee?.(path, input, path)) ?? {}
    return { possible: true, ...(action && { action }), details: [...notes, ...details] }
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = toolNamed(name)
    if (!tool) return refusal(`Unknown file tool "${name}".`)
    const path = await this.#guard(tool, input, ctx)
    if (!path.ok) return refusal(path.error)
    const held = await holdPlace(path.real)
    if (held === 'no folder') return failed(tool, path.abs, 'its folder does not exist.')
    if (held === 'replaced') return refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    // A drive on the network can take minutes to answer, and nobody expects anything to happen after the stop.
    try {
      if (ctx.signal.aborted) return refusal('Stopped before anything was done.')
      const result =
        (await tool.check(path.abs, input, held.at)) ?? (await tool.run(path.abs, input, ctx, held.at))
      // Where a place can't be held, nothing is shown of what has taken its name.
      const isStill = !tool.descriptor.readOnly || (await this.#guard(tool, input, ctx)).ok
      return isStill ? result : refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    } catch (error) {
      return failed(tool, path.abs, messageOf(error).replaceAll(held.at, path.abs))
    } finally {
      await held.release()
    }
  }

  #guard({ ofLinks }: FileTool, input: ToolInput, { grants }: Pick<ToolContext, 'grants'>) {
    return (ofLinks ? guardEntry : guardPath)(pathOf(input), grants, this.#rules)
  }
}

function toolNamed(name: string): FileTool | undefined {
  return TOOLS.find(({ descriptor }) => descriptor.name === name)
}

const NOTHING = 'Nothing is there.'

function problemOf(error: unknown): string {
  return isMissing(error) ? NOTHING : `This can't work: ${messageOf(error)}`
}

function failed({ verb }: FileTool, path: string, reason: unknown): ToolResult {
  return refusal(`Could not ${verb} "${path}": ${messageOf(reason)}`)
}

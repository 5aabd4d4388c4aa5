import { lstat } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import { ifPresent, isMissing, realpathEffective, systemPath, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { AgentWrites, isPlainText } from '@velmora/programs'
import type { Lasting } from '../../../types/action.ts'
import type { ApprovalDetail } from '../../../types/approval.ts'
import { factIn } from '../../../types/toolCall.ts'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type {
  ForeseeContext,
  Foresight,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolResult,
} from '../../contract.ts'
import { isAsPermitted } from '../../isAsPermitted.ts'
import { advised, type Problem, problemIn } from '../../problem.ts'
import { refusal } from '../../refusal.ts'
import { asOnDisk } from './asOnDisk.ts'
import type { EarlierFiles } from './EarlierFiles.ts'
import { FATES, type Fate, withFate } from './fates.ts'
import { filesDelete } from './filesDelete.ts'
import { filesList } from './filesList.ts'
import { filesRead } from './filesRead.ts'
import { filesRestore } from './filesRestore.ts'
import { filesSearch } from './filesSearch.ts'
import { filesWrite } from './filesWrite.ts'
import { type FileTool, NEW_FOLDER, NOTE, pathOf } from './fileTool.ts'
import { foreseenPlace } from './foreseenPlace.ts'
import { guardEntry, guardPath, type PathRules, type Place } from './guardPath.ts'
import { holdPlace } from './heldPath.ts'
import { makeFolders, missingFolders } from './newFolders.ts'
import { TextsBefore } from './textsBefore.ts'

/** What a task may use, and what its agents have read. */
type Task = Pick<ForeseeContext, 'grants' | 'hiddenBefore'>

const MAX_BELOW_BYTES = 262_144

/** Where what is replaced or deleted goes. */
export interface Keeping {
  readonly earlier: EarlierFiles
  readonly bin: { has(place: string): Promise<boolean>; take(place: string): Promise<void> }
}

/** Files and folders, always inside what the task may use. */
export class FilesProvider extends BuiltInProvider {
  readonly id = 'files'
  readonly title = 'Files'
  protected readonly detail = 'Built-in sandboxed file access'
  protected readonly tools: readonly ToolDescriptor[]
  readonly #tools: readonly FileTool[]
  readonly #rules: PathRules | undefined
  readonly #writes: AgentWrites
  readonly #keeping: Keeping | undefined
  /** Folders whose bin has refused something. */
  readonly #binless = new Set<string>()

  constructor(rules?: PathRules, writes = new AgentWrites(), keeping?: Keeping) {
    super()
    this.#rules = rules
    this.#writes = writes
    this.#keeping = keeping
    this.#tools = [
      filesList,
      filesRead,
      filesWrite(new TextsBefore(rules, keeping?.earlier)),
      filesDelete,
      filesSearch,
      ...(keeping ? [filesRestore(keeping.earlier)] : []),
    ]
    this.tools = this.#tools.map(tool => tool.descriptor)
  }

  async foresee(name: string, input: ToolInput, ctx: ForeseeContext): Promise<Foresight> {
    const tool = this.#toolNamed(name)
    if (!tool) return { possible: true }
    const place = await foreseenPlace(pathOf(input), await this.#guard(tool, input, ctx), tool)
    if (!place.canLook) return place.foresight
    const { path, real, isAllowed } = place
    const check = tool.check(path, input, real, ctx)
    // Models invent folders. Whether one of them may look where nothing is, is no question for the user.
    const isTold = (error: unknown) => isAllowed || (tool.descriptor.readOnly && isMissing(error))
    const result = await check.then(
      result => (isAllowed ? result : undefined),
      error => (isTold(error) ? failed(tool, path, error) : undefined),
    )
    if (result) return { possible: false, result }
    const problem = await check.then(result => result && (toldIn(result) || NOTHING), problemOf)
    const { action, details, version } = await this.#outlook(tool, input, { abs: path, real }, real, ctx)
    const isNoted = details.some(({ label }) => label === NOTE)
    const notes = problem && !isNoted ? [{ label: NOTE, value: problem }] : []
    return {
      possible: true,
      ...(action && { action }),
      details: [...notes, ...details],
      ...(version && { version }),
    }
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = this.#toolNamed(name)
    if (!tool) return refusal(`Unknown file tool "${name}".`)
    const path = await this.#guard(tool, input, ctx)
    if (!path.ok) return refusal(path)
    const missing = tool.makesFolders ? await missingFolders(path.real).catch(() => []) : []
    if (missing.length === 0) return this.#use(tool, path, input, ctx)
    const shown = ctx.approved?.details?.find(({ label }) => label === NEW_FOLDER)?.value.split('\n')
    // Models invent folders, so nothing but the user's word on this one counts.
    if (missing.some(folder => !shown?.includes(folder)))
      return unread(path, NEEDS_FOLDER, [...leadsTo(path), { label: NEW_FOLDER, value: missing.join('\n') }])
    try {
      const undo = await makeFolders(missing)
      const result = await this.#use(tool, path, input, ctx)
      if (!result.ok) await undo()
      return result
    } catch (error) {
      return failed(tool, path.abs, error)
    }
  }

  /** Uses a place that the guard has let through, and whose folder is there. */
  async #use(tool: FileTool, path: Place, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const held = await holdPlace(path.real)
    if (held === 'no folder') return failed(tool, path.abs, 'its folder does not exist.')
    if (held === 'replaced') return refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    // A drive on the network can take minutes to answer, and nobody expects anything to happen after the stop.
    try {
      if (ctx.signal.aborted) return refusal('Stopped before anything was done.')
      if (ctx.approved && !(await this.#isAsShown(tool, input, path, held.at, ctx)))
        return refusal(
          advised(
            `"${path.abs}" has changed since that was agreed to. Nothing was done.`,
            'Look at it again.',
          ),
        )
      if (ctx.permitted && !isAsPermitted(ctx.permitted, lastingWrite(path))) {
        const { details } = await this.#outlook(tool, input, path, held.at, ctx)
        return { ...refusal(LEADS_ELSEWHERE), unread: details, lasting: lastingWrite(path) }
      }
      if (ctx.newTextsIn !== undefined && !(await isTextIn(ctx.newTextsIn, path)))
        return unread(path, LEADS_ELSEWHERE, leadsTo(path))
      const problem = await tool.check(path.abs, input, held.at, ctx)
      // Who approved it at this computer has read all that is written. Other devices show the beginning.
      const isRead = ctx.approved?.decidedBy?.kind === 'local' && !tool.isUnread
      if (!problem && !tool.descriptor.readOnly && !isRead) this.#writes.add(path.real)
      const fate = problem
        ? undefined
        : ((await this.#fateOf(tool, input, path, held.at)) ?? (await this.#fateBelow(tool, input, held.at)))
      await this.#save(fate, path, held.at, ctx)
      const result = problem ?? withFate(await tool.run(path.abs, input, ctx, held.at), fate)
      const left = isRecord(result.data) ? textIn(result.data, 'version') : ''
      // Where it can't be noted, putting it back names more than it has to.
      if (fate === 'kept' && left)
        await this.#keeping?.earlier.noteLeft(ctx.toolCallId, path.abs, left).catch(() => {})
      // Where a place can't be held, nothing is shown of what has taken its name.
      const isStill = !tool.descriptor.readOnly || (await this.#guard(tool, input, ctx)).ok
      return isStill ? result : refusal(`Refused: "${path.abs}" was replaced while it was used.`)
    } catch (error) {
      return failed(tool, path.abs, error, held.at)
    } finally {
      await held.release()
    }
  }

  #guard({ ofLinks }: FileTool, input: ToolInput, { grants }: Pick<ToolContext, 'grants'>) {
    return (ofLinks ? guardEntry : guardPath)(pathOf(input), grants, this.#rules)
  }

  /** What the user reads of a call before deciding, beside problems. */
  async #outlook(tool: FileTool, input: ToolInput, place: Place, at: string, ctx: Task) {
    const { action, details = [], version } = (await tool.foresee?.(place.abs, input, at, ctx)) ?? {}
    const fate = await this.#fateOf(tool, input, place, at)
    // The passage that is replaced stands in the question.
    const isTold = fate !== undefined && !textIn(input, 'replace')
    const lasting = lastingWrite(place)
    return {
      action: tool.descriptor.readOnly
        ? action
        : {
            ...action,
            ...(isTold && { reversible: fate !== 'gone' }),
            ...(lasting.program !== undefined && { consequential: true }),
            lasting,
          },
      details: [
        ...leadsTo(place),
        ...details,
        ...(isTold ? [{ label: 'What it holds now', value: FATES[fate] }] : []),
      ],
      version,
    }
  }

  /** What becomes of what a file holds, if the call takes it away. */
  async #fateOf(tool: FileTool, input: ToolInput, { real }: Place, at: string): Promise<Fate | undefined> {
    if (!this.#keeping || !tool.replaces?.(input)) return undefined
    const entry = await ifPresent(lstat(at))
    if (!entry || entry.isDirectory()) return undefined
    const { earlier, bin } = this.#keeping
    if (await earlier.canKeep(entry)) return 'kept'
    const mayTake = entry.isFile() && !this.#binless.has(systemPath().dirname(real))
    return mayTake && (await bin.has(real)) ? 'bin' : 'gone'
  }

  /** What a file held before a call only added to it. Logs grow by a line at a time, and aren't copied for each. */
  async #fateBelow(tool: FileTool, input: ToolInput, at: string): Promise<Fate | undefined> {
    if (!this.#keeping || !tool.adds?.(input)) return undefined
    const entry = await ifPresent(lstat(at))
    if (!entry || entry.size > MAX_BELOW_BYTES) return undefined
    return (await this.#keeping.earlier.canKeep(entry)) ? 'kept' : undefined
  }

  /** Puts what a file holds where it can be had again. */
  async #save(
    fate: Fate | undefined,
    place: Place,
    at: string,
    { toolCallId, approved }: Pick<ToolContext, 'toolCallId' | 'approved'>,
  ): Promise<void> {
    if (fate === 'kept') await this.#keeping?.earlier.keep(toolCallId, place, at, approved !== undefined)
    if (fate !== 'bin') return
    await this.#keeping?.bin.take(place.real).catch(error => {
      this.#binless.add(systemPath().dirname(place.real))
      throw error
    })
  }

  /** Whether the disk still holds what the user decided on. */
  async #isAsShown(
    tool: FileTool,
    input: ToolInput,
    place: Place,
    at: string,
    ctx: Task & Pick<ToolContext, 'approved'>,
  ): Promise<boolean> {
    const { details } = await this.#outlook(tool, input, place, at, ctx)
    const shown = ctx.approved?.details ?? []
    // A folder that the call lacked has been made by now.
    const lasting = (given: readonly ApprovalDetail[]) =>
      given.filter(({ label }) => label !== NOTE && label !== NEW_FOLDER)
    return isDeepStrictEqual(lasting(details), lasting(shown))
  }

  #toolNamed(name: string): FileTool | undefined {
    return this.#tools.find(({ descriptor }) => descriptor.name === name)
  }
}

function leadsTo({ abs, real }: Place): readonly ApprovalDetail[] {
  return abs === real ? [] : [{ label: 'Leads to', value: real }]
}

/** Nothing was done, since the user has to read of it first. */
function unread(path: Place, why: string, details: readonly ApprovalDetail[]): ToolResult {
  const lasting = lastingWrite(path)
  return { ...refusal(why), unread: details, lasting, ...(!lasting.program && { isHarmless: true }) }
}

/** Whether a place is a plain text in a folder, and no link below that folder leads there. */
async function isTextIn(folder: string, { abs, real }: Place): Promise<boolean> {
  const { join, relative } = systemPath()
  const found = await asOnDisk(folder)
  const place = await realpathEffective(found)
  return place !== undefined && isPlainText(real) && join(place, relative(found, abs)) === real
}

/** What an answer about writing there holds for: a link may lead to something else the next time. */
function lastingWrite({ abs, real }: Place): Lasting {
  return {
    // The names of some files have a date in them.
    ...(abs !== real && { version: real.replace(/\d/g, '#') }),
    ...(isPlainText(real) ? { texts: [systemPath().dirname(real)] } : { program: 'writes' }),
  }
}

const NEEDS_FOLDER = 'Its folder does not exist, and the user has not agreed to a new one. Nothing was done.'
const LEADS_ELSEWHERE = 'This leads elsewhere than when the user allowed it. Nothing was done.'
const NOTHING = 'Nothing is there.'

function problemOf(error: unknown): string {
  return isMissing(error) ? NOTHING : toldIn(problemIn(error, "This can't work: "))
}

/** What went wrong with a path, which may have been used under another name. */
function failed({ verb }: FileTool, path: string, reason: unknown, usedAs = path): ToolResult {
  const { error, advice } = problemIn(reason)
  return refusal({ error: `Could not ${verb} "${path}": ${error.replaceAll(usedAs, path)}`, advice })
}

function toldIn({ error, advice }: Partial<Problem>): string {
  return factIn({ error: error ?? null, advice: advice ?? null })
}

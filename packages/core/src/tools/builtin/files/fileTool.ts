import { textIn } from '@velmora/ground'
import type { ActionDraft } from '../../../types/action.ts'
import type {
  ForeseeContext,
  Foresight,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolResult,
} from '../../contract.ts'
import { recordSchema } from '../../schema.ts'
import { safeResolve } from './guardPath.ts'

export interface FileTool {
  readonly descriptor: ToolDescriptor
  /** What the tool does, as in "Could not read". */
  readonly verb: string
  /** Changes a link itself and not what it leads to. */
  readonly ofLinks?: boolean
  /** Whether a call takes away what its file holds. */
  readonly replaces?: (input: ToolInput) => boolean
  /** Whether a call only adds to what its file holds. */
  readonly adds?: (input: ToolInput) => boolean
  /** Writes what the user doesn't read before. */
  readonly isUnread?: boolean
  /** Makes the folder that its file lacks. */
  readonly makesFolders?: boolean
  /**
   * Gives the result of a call that can't work or has nothing to do, so that nobody is asked about it. Like `run` it
   * gets a path that the guard has let through: its name, and where to work on it. What they throw becomes a refusal.
   */
  readonly check: (
    path: string,
    input: ToolInput,
    at: string,
    ctx: ForeseeContext,
  ) => Promise<ToolResult | undefined>
  readonly run: (path: string, input: ToolInput, ctx: ToolContext, at: string) => Promise<ToolResult>
  /** What the call amounts to on the disk as it is. */
  readonly foresee?: (
    path: string,
    input: ToolInput,
    at: string,
    ctx: Pick<ForeseeContext, 'grants' | 'hiddenBefore'>,
  ) => Promise<Foreseen>
}

interface Given
  extends Omit<FileTool, 'descriptor'>,
    Pick<ToolDescriptor, 'name' | 'title' | 'description' | 'readOnly' | 'idempotent' | 'timeoutMs'> {
  readonly required: readonly string[]
  readonly properties: Readonly<Record<string, object>>
  readonly action: (path: string, input: ToolInput) => FileAction
}

export type Foreseen = Pick<Extract<Foresight, { readonly possible: true }>, 'action' | 'details' | 'version'>

type FileAction = Pick<
  ActionDraft,
  'class' | 'summary' | 'consequential' | 'reversible' | 'inEachRun' | 'createsIn'
> & {
  /** What is written, and before it what it replaces, for the user to see. */
  readonly texts?: readonly string[]
}

export function fileTool({
  verb,
  ofLinks = false,
  makesFolders = false,
  isUnread = false,
  replaces,
  adds,
  check,
  run,
  foresee,
  required,
  properties,
  action,
  ...given
}: Given): FileTool {
  const classify = (input: ToolInput): ActionDraft => {
    const path = safeResolve(pathOf(input))
    const { texts = [], ...draft } = action(path, input)
    const written = texts.map(value => ({ kind: 'text', value }) as const)
    return { ...draft, targets: [{ kind: 'path', value: path }, ...written], needsForeground: false }
  }
  const inputSchema = recordSchema(required, properties)
  return {
    verb,
    ofLinks,
    makesFolders,
    isUnread,
    check,
    run,
    ...(foresee && { foresee }),
    ...(replaces && { replaces }),
    ...(adds && { adds }),
    descriptor: { ...given, inputSchema, provider: 'files', category: 'files', background: true, classify },
  }
}

/** Labels of what the user reads of a call: what speaks against it, and folders that it makes. */
export const NOTE = 'Note'
export const NEW_FOLDER = 'New folder'

export const PATH_SCHEMA = { type: 'string', minLength: 1, maxLength: 4_096 }

/** The path that a call names, as the model wrote it. */
export function pathOf(input: ToolInput): string {
  return textIn(input, 'path') || textIn(input, 'directory')
}

export function observation(summary: string): FileAction {
  return { class: 'observe', summary, consequential: false, reversible: true }
}

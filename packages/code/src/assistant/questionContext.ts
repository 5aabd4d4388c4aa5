import { countSame } from '../files/lineEnds.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { ContextPart } from '../models/conversation.ts'
import { hiddenSecrets } from '../models/HiddenSecrets.ts'
import { type ChatContext, type FileVersion, fenced } from '../types/index.ts'
import { changedFiles, tellChanged } from './changedFiles.ts'
import { clip3, clipAround, clipToLines } from './clip.ts'
import { placesIn } from './placesIn.ts'
import { filesNamedIn, overviewFiles, projectOverview } from './projectOverview.ts'
import type { Talk } from './Talk.ts'

const MAX_SELECTION = 6_000
const MAX_ATTACHED = 8
const MIN_SHARE = 2_000
/** Lines that show where a change stands. */
const AROUND = 2
/** The model sees at least so many above and below the cursor, and the places that the question names. */
const IN_SIGHT = 10
/** One fault can show in hundreds. The model reads on where it has to. */
const MAX_PLACES = 5

interface Room {
  /** How many characters all of it may take. */
  readonly budget: number
  /** How many characters the model can write in one answer. */
  readonly answer: number
}

/**
 * What stands before a question: what the model doesn't know yet of the project and its files, and last what the user
 * sees in the editor, since that changes with each press there.
 */
export async function questionContext(
  workspace: Workspace,
  question: string,
  context: ChatContext,
  { turns, known }: Talk,
  { budget, answer }: Room,
): Promise<readonly ContextPart[]> {
  const project = await projectOverview(workspace, Math.floor(budget / 4))
  const told = turns.flatMap(turn => (turn.role === 'user' ? (turn.context ?? []) : []))
  const isTold = told.findLast(({ kind }) => kind === 'project')?.text === project
  const files: ContextPart[] = []
  const unread: string[] = []
  const share = Math.max(MIN_SHARE, Math.floor(budget / 3))
  const paths = await filesToShow(workspace, question, context)
  for (const path of paths) {
    const seen = await seenText(workspace, context, path)
    if (!seen) {
      unread.push(path)
      continue
    }
    const { text, version } = seen
    const before = known.at(path)?.text
    const line = path === context.activeFile ? (context.cursorLine ?? 1) : undefined
    const places = placesIn(question, path).slice(0, MAX_PLACES)
    const inSight = line === undefined ? places : [...places, line]
    if (before !== text && !told.some(part => showsEnough(part, path, text, inSight))) {
      const size = line === undefined ? Math.floor(share / 2) : share
      const clip = (text: string) =>
        places.length > 0 && text.length > MIN_SHARE
          ? clip3(clipToLines(text, inSight, IN_SIGHT), size)
          : line === undefined
            ? clip3(text, size)
            : clipAround(line, text, size)
      const shown = clip(text) === text ? text : clip(withoutSecrets(text))
      files.push(changedPart(path, before, text) ?? filePart(path, { ...seen, shown }, answer))
    }
    known.read(path, version, before === text || files.at(-1)?.shows === path ? text : undefined)
  }
  const changed = await changedFiles(workspace, known, paths)
  return [
    ...(isTold ? [] : [{ kind: 'project', text: project } as const]),
    ...files,
    { kind: 'present', text: presentPart(context, { changed, unread }) },
  ]
}

/** Only the lines that have changed since the model read the file, when they are few. */
function changedPart(path: string, before: string | undefined, after: string): ContextPart | undefined {
  if (before === undefined) return undefined
  const [old, now] = [before, after].map(text => text.replaceAll('\r\n', '\n').split('\n'))
  if (!old || !now) return undefined
  const start = Math.max(0, countSame(old, now, index => index) - AROUND)
  const rest = countSame(old.slice(start), now.slice(start), (index, { length }) => length - 1 - index)
  const end = Math.max(0, rest - AROUND)
  const changed = now.slice(start, now.length - end).join('\n')
  if (changed.length > after.length / 4) return undefined
  const lines = `${path} has changed. What stood on lines ${start + 1} to ${old.length - end} is now:`
  return { kind: 'file', text: `${lines}\n${fenced(changed)}`, shows: path }
}

/** Tells the model also how it can change the file. */
function filePart(
  path: string,
  { text, version, shown }: SeenText & { readonly shown: string },
  answer: number,
) {
  const isWhole = shown === text
  const notes = [
    ...(version === undefined ? ['with changes that are not saved yet'] : []),
    ...(isWhole ? [] : ['shown in part']),
    ...(isWhole && text.length <= answer ? [] : ['change it in pieces']),
  ]
  const title = notes.length === 0 ? path : `${path} (${notes.join('; ')})`
  const about = isWhole ? { shows: path } : { partOf: { path, whole: text } }
  return { kind: 'file', text: `${title}:\n${fenced(shown)}`, ...about } as const
}

/** With each line in its place. What is left of a secret in a part of a text may no longer look like one. */
function withoutSecrets(text: string): string {
  const lines = text.split('\n').fill('')
  for (const line of hiddenSecrets.hiddenLines(text)) lines[line.number - 1] = line.text
  return lines.join('\n')
}

/** Whether a part of this very text was told before that holds what stands around these lines. */
function showsEnough(
  { partOf, text: told }: ContextPart,
  path: string,
  text: string,
  inSight: readonly number[],
): boolean {
  if (partOf?.path !== path || partOf.whole !== text) return false
  const lines = withoutSecrets(text).split('\n')
  return inSight.every(line =>
    told.includes(lines.slice(Math.max(0, line - 1 - IN_SIGHT), line + IN_SIGHT).join('\n')),
  )
}

/** The open file, those that the user has chosen or names, and what they have typed elsewhere. */
async function filesToShow(
  workspace: Workspace,
  question: string,
  { activeFile, files = [], unsaved = [] }: ChatContext,
): Promise<readonly string[]> {
  const asked = [...files, ...(await filesNamedIn(question, workspace))]
  const isAsked = activeFile !== undefined || asked.length > 0
  const chosen = isAsked ? asked.slice(0, MAX_ATTACHED) : await overviewFiles(workspace)
  return [...new Set([...(activeFile ? [activeFile] : []), ...chosen, ...unsaved.map(({ path }) => path)])]
}

/** A text as the user sees it, who may not have saved it yet; that has no version. */
interface SeenText {
  readonly text: string
  readonly version: FileVersion | undefined
}

async function seenText(
  workspace: Workspace,
  { unsaved }: ChatContext,
  path: string,
): Promise<SeenText | undefined> {
  const typed = unsaved?.find(file => file.path === path)
  if (typed) return { text: typed.text, version: undefined }
  const file = await workspace.read(path).catch(() => undefined)
  return file?.content == null ? undefined : { text: file.content, version: file.version }
}

function presentPart(
  { activeFile, cursorLine, files = [], selection }: ChatContext,
  { changed, unread }: { readonly changed: readonly string[]; readonly unread: readonly string[] },
): string {
  const named = (path: string) =>
    unread.includes(path) ? `${path}, which is missing, no text or too large to read` : path
  const cursor = cursorLine ? ` (cursor on line ${cursorLine})` : ''
  const chosen = files.filter(path => path !== activeFile)
  return [
    ...tellChanged(changed),
    activeFile ? `The file open in the editor: ${named(activeFile)}${cursor}.` : NO_FILE,
    ...(chosen.length > 0 ? [`Attached by the user: ${chosen.map(named).join('; ')}.`] : []),
    ...(selection ? [`Selected in the editor:\n${fenced(clip3(selection, MAX_SELECTION))}`] : []),
  ].join('\n\n')
}

const NO_FILE =
  'No file is open in the editor right now. If the user asks about "the open file", say in one sentence that no file is open and offer to explain the project, or a file they name, instead.'

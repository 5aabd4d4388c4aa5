import type { Workspace } from '../files/Workspace.ts'
import { type ChatContext, fenced } from '../types/index.ts'
import { clip3, clipAround } from './clip.ts'

const MAX_PATHS = 250
const MAX_SELECTION = 6_000
const MAX_ATTACHED = 8
const MIN_SHARE = 2_000

/** What the model learns of the project and of what the user sees, within a number of characters. */
export async function contextBlock(
  workspace: Workspace,
  context: ChatContext,
  budget: number,
): Promise<string> {
  const { activeFile, selection } = context
  const files = context.files?.length || activeFile ? (context.files ?? []) : await overviewFiles(workspace)
  const share = Math.max(MIN_SHARE, Math.floor(budget / 3))
  const attached = files
    .slice(0, MAX_ATTACHED)
    .filter(path => path !== activeFile)
    .map(async path => {
      const { text, notes } = await seenText(workspace, context, path)
      return text === null ? [] : [`${titled(path, notes)}:\n${fenced(clip3(text, Math.floor(share / 2)))}`]
    })
  return [
    await projectPart(workspace),
    activeFile ? await openFilePart(workspace, { ...context, activeFile }, share) : NO_FILE,
    ...(selection ? [`Selected in the editor:\n${fenced(clip3(selection, MAX_SELECTION))}`] : []),
    ...(await Promise.all(attached)).flat(),
  ].join('\n\n')
}

const NO_FILE =
  'No file is open in the editor right now. If the user asks about "the open file", say in one sentence that no file is open and offer to explain the project, or a file they name, instead.'

async function projectPart(workspace: Workspace): Promise<string> {
  const { files } = await workspace.files()
  const more = files.length > MAX_PATHS ? [`… and ${files.length - MAX_PATHS} more`] : []
  const title = `Project "${workspace.name}" (${files.length} files). Files:`
  return [title, ...files.slice(0, MAX_PATHS), ...more].join('\n')
}

/** What says best what a project is, for questions about all of it. */
async function overviewFiles(workspace: Workspace): Promise<readonly string[]> {
  const entries = await workspace.list('').catch(() => [])
  const names = entries.filter(({ kind }) => kind === 'file').map(({ name }) => name)
  return OVERVIEWS.flatMap(pattern => names.find(name => pattern.test(name)) ?? [])
}

const OVERVIEWS = [
  /^readme(?:\.(?:md|rst|txt))?$/i,
  /^(?:package\.json|pyproject\.toml|cargo\.toml|go\.mod|pom\.xml)$/i,
]

async function openFilePart(
  workspace: Workspace,
  context: ChatContext & { readonly activeFile: string },
  share: number,
): Promise<string> {
  const { activeFile: path, cursorLine } = context
  const { text, notes } = await seenText(workspace, context, path)
  if (text === null) return `The file open in the editor, ${path}, is not text (or too large to read).`
  const title = titled(path, [...(cursorLine ? [`cursor on line ${cursorLine}`] : []), ...notes])
  return `The file open in the editor, ${title}:\n${fenced(clipAround(cursorLine ?? 1, text, share))}`
}

/** The text as the user sees it, who may not have saved it yet. */
async function seenText(workspace: Workspace, { unsaved }: ChatContext, path: string) {
  const typed = unsaved?.find(file => file.path === path)
  return typed
    ? { text: typed.text, notes: ['with changes that are not saved yet'] }
    : { text: await workspace.readText(path), notes: [] }
}

function titled(path: string, notes: readonly string[]): string {
  return notes.length === 0 ? path : `${path} (${notes.join(', ')})`
}

import type { Workspace } from '../files/Workspace.ts'
import type { ChatContext } from '../types/index.ts'
import { clip3 } from './clip.ts'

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
  const { activeFile, selection, files = [] } = context
  const share = Math.max(MIN_SHARE, Math.floor(budget / 3))
  const attached = files
    .slice(0, MAX_ATTACHED)
    .filter(path => path !== activeFile)
    .map(async path => {
      const text = await workspace.readText(path)
      return text === null ? [] : [`${path}:\n${fenced(clip3(text, Math.floor(share / 2)))}`]
    })
  return [
    await projectPart(workspace),
    activeFile ? await openFilePart(workspace, activeFile, context.cursorLine, share) : NO_FILE,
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

async function openFilePart(
  workspace: Workspace,
  path: string,
  cursorLine: number | undefined,
  share: number,
): Promise<string> {
  const text = await workspace.readText(path)
  if (text === null) return `The file open in the editor, ${path}, is not text (or too large to read).`
  const cursor = cursorLine ? ` (cursor on line ${cursorLine})` : ''
  return `The file open in the editor, ${path}${cursor}:\n${fenced(clip3(text, share))}`
}

function fenced(text: string): string {
  return `\`\`\`\n${text}\n\`\`\``
}

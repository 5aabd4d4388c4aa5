import type { CodeAiEvent, CodeChatInput, CodeModelOption, InlineEditInput } from './assistant.ts'
import type {
  FileContent,
  FileEntry,
  FileKept,
  FileList,
  FileSaved,
  FileVersion,
  ItemKind,
  SearchResult,
} from './files.ts'
import type { PluginView } from './plugins.ts'
import type {
  CodeState,
  GitProblem,
  GitStatus,
  NoRepository,
  ProjectTask,
  ProjectTemplate,
  RunEvent,
  TrustQuestion,
} from './project.ts'

/** All that can be asked of the code workspace. Paths are relative to the open folder. */
export interface CodeOperations {
  state(): CodeState
  /** Shows the folder picker. */
  openFolder(): CodeState
  openRecent(input: { readonly path: string }): CodeState
  /** Opens the project whose repository the open folder belongs to. */
  openAround(): CodeState
  /** Ends every running command. */
  closeFolder(): CodeState
  newProject(input: { readonly name: string; readonly template: ProjectTemplate }): CodeState

  /** One folder; an empty text stands for the top. */
  list(input: { readonly dir: string }): readonly FileEntry[]
  files(): FileList
  /** The path as the project names it, however somebody has written it. */
  locate(input: AtPath): AtPath
  /** Without its content when the file has not been changed since the time that the reader knows. */
  read(input: AtPath & { readonly known?: number }): FileContent
  /** Whether nothing is there, though the project is. */
  isGone(input: AtPath): boolean
  /** Replaces only the given version, none for a new file, or whatever is there when none is named. */
  write(
    input: AtPath & { readonly content: string; readonly replaces?: FileVersion | null },
  ): FileSaved | FileKept
  /**
   * The user has read this version of a file beside an earlier text, or all of it. What they agreed to run in the project
   * then holds for it, too.
   */
  reviewed(input: AtPath & { readonly version: FileVersion; readonly original: string | null }): null
  create(input: AtPath & { readonly kind: ItemKind }): FileEntry
  rename(input: { readonly from: string; readonly to: string }): null
  /** Moves the item to the system's bin. Gives false where there is none: nothing is done then. */
  bin(input: AtPath): boolean
  /** `withFolders`: along with those that were made for it and hold nothing else. */
  remove(input: AtPath & { readonly withFolders?: boolean }): null
  /** Shows the item in the system's file manager. */
  reveal(input: AtPath): null
  search(input: {
    readonly query: string
    readonly regex?: boolean
    readonly caseSensitive?: boolean
  }): SearchResult
  /** Fails when the regular expression takes too long in that text. */
  tryPattern(input: {
    readonly pattern: string
    readonly caseSensitive: boolean
    readonly text: string
  }): null

  /** Starts a command; what it does follows as `code.run` events. */
  run(input: { readonly command: string; readonly label?: string }): Started
  input(input: { readonly runId: string; readonly data: string }): null
  /** Answers what one of the command's programs asks; null refuses. It is kept nowhere. */
  answer(input: Started & { readonly questionId: string; readonly text: string | null }): null
  kill(input: Started): null
  tasks(): readonly ProjectTask[]

  git(): GitStatus | NoRepository | GitProblem
  /** The file as it was committed last, if it was. */
  gitOriginal(input: AtPath): { readonly content: string | null }
  /** Commits every change, unless there is a question first. `read` is the digest of the one that was agreed to. */
  gitCommit(input: { readonly message: string; readonly read?: string }): GitStatus | TrustQuestion | null

  models(): readonly CodeModelOption[]
  /** Starts a model of this computer and waits until it runs. */
  useModel(input: { readonly key: string }): readonly CodeModelOption[]
  /** What comes of it follows as `code.ai` events. */
  chat(input: CodeChatInput): Asked
  inlineEdit(input: InlineEditInput): Asked
  /** The same for a message that tells the uncommitted changes. */
  commitMessage(input: { readonly model: string }): Asked
  cancel(input: Asked): null
  /** Answers a command that the agent wants to run. */
  approve(input: Asked & { readonly toolId: string; readonly allow: boolean }): null
  /** Takes back what an answer's commands have staged of a file. The file itself stays as it is. */
  unstage(input: Asked & AtPath): null
  /** An empty text when there is nothing to propose. */
  complete(input: { readonly path?: string; readonly prefix: string; readonly suffix: string }): {
    readonly text: string
  }

  plugins(): readonly PluginView[]
  setPlugin(input: {
    readonly id: string
    readonly enabled: boolean
    /** As for a commit. */
    readonly read?: string
  }): readonly PluginView[] | TrustQuestion
  /** Shows the folder picker. */
  addPlugin(): readonly PluginView[]
  pluginCommand(input: {
    readonly pluginId: string
    readonly commandId: string
    /** The file in the editor. */
    readonly path?: string
    /** As for a commit. */
    readonly read?: string
  }): Started | TrustQuestion
}

interface AtPath {
  readonly path: string
}
interface Started {
  readonly runId: string
}
interface Asked {
  readonly chatId: string
}

export type CodeOperation = keyof CodeOperations
export type CodeAnswer<Operation extends CodeOperation> = ReturnType<CodeOperations[Operation]>

/** What the code workspace tells without being asked. */
export type CodeEvent =
  | { readonly type: 'code.ai'; readonly event: CodeAiEvent }
  | { readonly type: 'code.run'; readonly event: RunEvent }

export interface RecentFolder {
  readonly path: string
  readonly name: string
}

export interface CodeState {
  /** The open folder, or none. */
  readonly root: string | null
  readonly name: string | null
  /** The folders opened last that still exist, newest first. */
  readonly recents: readonly RecentFolder[]
  /** The open folder is a git repository. */
  readonly git: boolean
}

export const PROJECT_TEMPLATES = ['empty', 'web', 'node', 'python'] as const
export type ProjectTemplate = (typeof PROJECT_TEMPLATES)[number]

export type ChangeStatus = 'modified' | 'added' | 'deleted' | 'renamed' | 'conflict' | 'untracked'

export interface GitStatus {
  readonly branch: string | null
  readonly ahead: number
  readonly behind: number
  readonly changes: readonly { readonly path: string; readonly status: ChangeStatus }[]
}

/** The folder has no repository of its own. */
export interface NoRepository {
  /** The project in whose repository it lies. */
  readonly partOf: ProjectAround | null
}

export interface ProjectAround extends RecentFolder {
  /** Some files of the open folder were committed there. */
  readonly hasFiles: boolean
}

/** Git can't read the repository. */
export interface GitProblem {
  readonly problem: string
}

/** What came with a project, or has changed in it, runs only once the user has agreed to it. */
export interface TrustQuestion {
  /** One program a line, with its place. */
  readonly programs: string
  readonly digest: string
}

export type TaskKind = 'test' | 'dev' | 'run' | 'build' | 'lint' | 'script'

/** A command that the project's own files offer. */
export interface ProjectTask {
  readonly id: string
  readonly label: string
  readonly command: string
  readonly kind: TaskKind
  readonly source: 'package.json' | 'Python' | 'Rust' | 'Go' | 'Makefile' | 'Docker'
}

/** What a program wants to know that has no terminal to ask in. */
export interface RunQuestion {
  readonly id: string
  readonly text: string
  /** The answer is a secret, as far as anybody knows. */
  readonly hidden: boolean
  /** A longer text is wanted: this one, as the user changes it. */
  readonly draft: string | null
}

/** What a command does, as it happens. */
export type RunEvent =
  | {
      readonly runId: string
      readonly t: 'start'
      readonly command: string
      readonly label: string
      readonly cwd: string
    }
  | { readonly runId: string; readonly t: 'data'; readonly data: string }
  /** Null once nobody waits for an answer. */
  | { readonly runId: string; readonly t: 'ask'; readonly question: RunQuestion | null }
  | {
      readonly runId: string
      readonly t: 'exit'
      /** None when a signal ended the command, or when it could not start. */
      readonly code: number | null
      readonly ms: number
    }

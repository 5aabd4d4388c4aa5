import type { ProgramVersion } from '@velmora/programs'
import type { RefusalOf } from './refusalOfAny.ts'
import type { GitRun } from './runGit.ts'

/** A command as somebody wants it to run. */
export interface GitCommand extends GitRun {
  readonly refusalOf: RefusalOf
  /** The user has started the command, and can agree to a server that is a folder elsewhere. */
  readonly asksForServers?: boolean | undefined
  readonly signal?: AbortSignal | undefined
}

/** What becomes of it. */
export type PreparedGit =
  | {
      readonly ok: true
      /** Gives what to start. Only then are the temporary files written that a look needs. */
      readonly toRun: () => Promise<GitRun>
      /** With whom the command talks. */
      readonly addresses: readonly string[]
      /** The folder in which the command may change files, or bring new ones. */
      readonly changes?: string
      /** What the user's own settings have git run, which needs no answer. */
      readonly own?: ProgramVersion | 'unclear'
      /** What the user has to agree to first. */
      readonly programs?: ForeignPrograms
      /** What the command takes away for good. */
      readonly drops?: DroppedFiles
      /** Of a command that only looks: whether some versions are only on the repository's server. */
      readonly look?: { readonly lacksVersions: boolean }
    }
  | {
      readonly ok: false
      /** In whole sentences. */
      readonly error: string
      /** The repository is elsewhere, where it may not be used. */
      readonly isElsewhere?: boolean
    }

/** Places of the project's files; those of folders end with a slash. */
export interface DroppedFiles {
  /** Git knows nothing of them. */
  readonly unknown: readonly string[]
  /** Git knows them as they were before. */
  readonly changed: readonly string[]
}

/** What strangers may have brought into a repository, and git would run or follow with a command. */
export interface ForeignPrograms extends ProgramVersion {
  /** One a line: what it is and, in brackets, where it stands. */
  readonly text: string
  readonly folder: string
  /**
   * An answer counts until anything has changed. Not where nobody can tell what they lead to, or where the command
   * itself can change them before it runs them.
   */
  readonly lasts: boolean
}

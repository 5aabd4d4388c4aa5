/** A file that a program plainly leads to. Nothing may be there yet: what comes there later changes the program. */
export interface Lead {
  readonly path: string
  /**
   * How it is read for where it leads on. A `program` says so itself in its first line, `manifest` names a script, and
   * `whole` leads nowhere. Of `data` it only counts where that is, since nothing in there is run. What is `installed` may
   * look for more by itself, and what is `unclear` can't be told.
   */
  readonly kind:
    | Language
    | 'program'
    | 'manifest'
    | 'scripts'
    | 'whole'
    | 'data'
    | 'installed'
    | 'unclear'
    /** A module of Python without its ending, looked for beside the script in `top`. */
    | 'module'
    /** The same, and it is an installed one if none is there. */
    | 'package'
    /** What stands in a folder in front of Python's own modules, and what Python runs before any script. */
    | 'beside'
    /** A folder of which some files are run by themselves. Only what agents write there counts. */
    | 'place'
  /** The program itself, where it stands in a command. It works as if it lay in the folder `path`. */
  readonly text?: string
  /** The folder from which it takes other files: of the script that was started, or where a shell works. */
  readonly top?: string
  /** What a shell script takes for its own path, and which of its `scripts` a project runs. */
  readonly self?: string
  /** It is known to run nothing that a plain text says. */
  readonly ignoresTexts?: true
  /** It works on files that anybody may have written, so nothing that could follow a text may get them. */
  readonly isGivenFiles?: true
  /** The file of the Python that runs it, where that is known. */
  readonly python?: string
}

export type Language = 'javascript' | 'python' | 'shell'

/** Stands for something that a program may run besides, and that its text doesn't name. */
export const UNCLEAR: Lead = { path: '', kind: 'unclear' }

/** A file that a program plainly leads to. Nothing may be there yet: what comes there later changes the program. */
export interface Lead {
  readonly path: string
  /**
   * How it is read for where it leads on. A `program` says so itself in its first line, `manifest` names a script, and
   * `whole` leads nowhere. What is `unclear` can't be told. Of `data` it only counts where that is, since nothing in there is run. Of the folder `names`
   * only the names count. `installed` may look for more by itself.
   */
  readonly kind:
    | Language
    | 'program'
    | 'manifest'
    | 'scripts'
    | 'whole'
    | 'data'
    | 'names'
    | 'installed'
    | 'unclear'
  /** The program itself, where it stands in a command. It works as if it lay in the folder `path`. */
  readonly text?: string
  /** The folder from which it takes other files: of the script that was started, or where a shell works. */
  readonly top?: string
  /** What a shell script takes for its own path, and which of its `scripts` a project runs. */
  readonly self?: string
  /** It works on files that anybody may have written, so nothing that could follow a text may get them. */
  readonly isGivenFiles?: true
}

export type Language = 'javascript' | 'python' | 'shell'

/** Stands for something that a program may run besides, and that its text doesn't name. */
export const UNCLEAR: Lead = { path: '', kind: 'unclear' }

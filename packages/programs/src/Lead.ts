/** A file that a program plainly leads to. Nothing may be there yet: what comes there later changes the program. */
export interface Lead {
  readonly path: string
  /** How it is read for where it leads on. `whole` leads nowhere, and of the folder `names` only the names count. */
  readonly kind: Language | 'manifest' | 'whole' | 'names'
  /** The program itself, where it stands in a command. It works as if it lay in the folder `path`. */
  readonly text?: string
  /** The folder of the script that was started, from which Python looks for modules. */
  readonly top?: string
}

export type Language = 'javascript' | 'python'

/** What a program leads to, or nothing where its text can't tell. */
export type Leads = readonly Lead[] | undefined

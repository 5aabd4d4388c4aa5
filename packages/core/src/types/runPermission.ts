import type { Target } from './action.ts'

/** What the user lets every run of a schedule do without asking. */
export type RunPermission =
  /** A file or folder, a program or a site, as if its agent had been granted it. */
  | { readonly kind: 'use'; readonly target: Target }
  | StepPermission
  /** The mouse and keyboard, whatever the user is doing. */
  | { readonly kind: 'control' }

/** Every action of this tool that has the sentence among its own. */
export interface StepPermission {
  readonly kind: 'step'
  readonly tool: string
  readonly sentence: string
  /** It runs a program from files, or writes what could be one: runs that may do both could do anything. */
  readonly program?: 'runs' | 'writes'
}

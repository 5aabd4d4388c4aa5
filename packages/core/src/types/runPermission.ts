import type { Lasting, Target } from './action.ts'

/** What the user lets every run of a schedule do without asking. */
export type RunPermission =
  /** A file or folder, a program or a site, as if its agent had been granted it. */
  | { readonly kind: 'use'; readonly target: Target }
  | StepPermission
  /** The mouse and keyboard, whatever the user is doing. */
  | { readonly kind: 'control' }

/** Every action of this tool that has the sentence among its own, as long as it still leads to the same. */
export interface StepPermission extends Lasting {
  readonly kind: 'step'
  readonly tool: string
  readonly sentence: string
}

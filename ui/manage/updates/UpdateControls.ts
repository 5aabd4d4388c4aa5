import type { UpdateStatus } from '../../../src/shared/bridge/index.ts'

/** What the parts of the section share. */
export interface UpdateControls {
  readonly busy: boolean
  /** Sends a request, one at a time, and shows the status that it answers. */
  run(request: () => Promise<UpdateStatus>): void
  /** The same for what can be done at any time. */
  ask(request: () => Promise<UpdateStatus>): void
  /** The step that the user is asked about. */
  readonly confirming: 'install' | 'rollback' | null
  confirm(step: 'install' | 'rollback' | null): void
}

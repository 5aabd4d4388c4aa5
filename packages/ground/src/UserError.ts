/**
 * A failure that the user can mend. Its message is one whole sentence that says how; the page shows it as it is, and
 * the log leaves it out. A service whose callers branch on the cause extends this with a code.
 */
export class UserError extends Error {
  override readonly name: string = 'UserError'
}

/** Why a model can't run: in full for whoever looks after it, and in short for whose task waits for it. */
export class CannotRun extends Error {
  readonly inShort: string

  constructor(message: string, inShort: string) {
    super(message)
    this.inShort = inShort
  }
}

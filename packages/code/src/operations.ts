import type { CodeAnswer, CodeOperation } from './types/index.ts'

/** Answers some of the operations. What comes in is still unchecked. */
export type Answers<Operation extends CodeOperation> = {
  readonly [Name in Operation]: (input: unknown) => CodeAnswer<Name> | Promise<CodeAnswer<Name>>
}

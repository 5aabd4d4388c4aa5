import type { CodeAnswer, CodeOperation, CodeOperations } from '@velmora/code/types'

export * from '@velmora/code/types'

/** The code workspace, with one request for all that it does: `code('read', { path })` gives a `FileContent`. */
export interface CodeMethods {
  code<Operation extends CodeOperation>(
    operation: Operation,
    ...input: Parameters<CodeOperations[Operation]>
  ): Promise<CodeAnswer<Operation>>
}

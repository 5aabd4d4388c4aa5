/** What the code workspace and the page tell each other, without any code that needs Node. */

export * from './assistant.ts'
export { PIECE_FORM, replaceOnly } from './changedPieces.ts'
export * from './failuresIn.ts'
export * from './fencedCode.ts'
export * from './files.ts'
export * from './isBeforeCode.ts'
export { leavesOut } from './leavesOut.ts'
export * from './limits.ts'
export * from './operations.ts'
export * from './plugins.ts'
export * from './project.ts'
export * from './proposedText.ts'

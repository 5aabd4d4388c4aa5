/** Every word, format and rule about text that the screens share. */
export * from '../../src/shared/shortcut.ts'
export * from '../../src/shared/title.ts'
export * from './amount.ts'
export * from './conversation.ts'
export * from './format.ts'
export * from './progress.ts'
export * from './search.ts'
export * from './status.ts'

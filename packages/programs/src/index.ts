// What a program is made of, so that an answer about it holds for its files as they were.

export * from './AgentWrites.ts'
export * from './asksAboutItself.ts'
export * from './isPlainText.ts'
export * from './Lead.ts'
export * from './leadsOfCommand.ts'
export * from './startsPrograms.ts'
export * from './versionOf.ts'

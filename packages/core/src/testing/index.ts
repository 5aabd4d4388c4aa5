// For the tests of every package: sample records, tools that do as they are told, and an engine of their own.

export * from '../engine/testing/openEngine.ts'
export * from '../engine/testing/testEngine.ts'
export * from '../leaving/testing/readingConversation.ts'
export * from './records.ts'
export * from './testTools.ts'
export * from './toolContext.ts'

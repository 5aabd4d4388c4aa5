// For the tests of every package: sample records, tools that do as they are told, and model services on loopback.

export * from '../agent/testing/anthropicServer.ts'
export * from '../agent/testing/chatServer.ts'
export * from '../agent/testing/turnServer.ts'
export * from '../engine/testing/openEngine.ts'
export * from '../engine/testing/testEngine.ts'
export * from './records.ts'
export * from './testTools.ts'
export * from './toolContext.ts'

// What a provider of tools is written with, whichever package it lives in.

export * from '../locks/foregroundResource.ts'
export type { Grants } from '../policy/rules.ts'
export * from '../types/action.ts'
export * from './applied.ts'
export * from './BuiltInProvider.ts'
export { classifyCommand } from './builtin/terminal/classifyCommand.ts'
export type * from './contract.ts'
export * from './failure.ts'
export * from './found.ts'
export * from './refusal.ts'
export * from './SupervisedProvider.ts'
export * from './schema.ts'

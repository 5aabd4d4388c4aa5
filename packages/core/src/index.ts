export * from './agent/chatAnswer.ts'
export * from './agent/chatMessages.ts'
export * from './agent/local.ts'
export * from './agent/localErrors.ts'
export * from './agent/prompt.ts'
export * from './agent/scripted.ts'
export * from './agent/transcript.ts'
export * from './events/EventBus.ts'
export * from './events/Listeners.ts'
export * from './locks/LockManager.ts'
export * from './policy/evaluatePolicy.ts'
export * from './policy/grants.ts'
export * from './policy/ruleApplies.ts'
export * from './policy/targets.ts'
export {
  openNodeSqlite,
  type Row,
  type SqlValue,
  type StoreDriver,
  type StoreStatement,
} from './store/driver.ts'
export { MIGRATIONS, type Migration } from './store/migrations.ts'
export type * from './store/records.ts'
export { SqliteStore } from './store/SqliteStore.ts'
export { DELEGATE_TOOL } from './tools/builtin/taskToolList.ts'
export * from './tools/builtin/taskTools.ts'
export * from './tools/registry.ts'
export * from './tools/resultText.ts'
export * from './types/index.ts'
export * from './util/canonicalJson.ts'
export * from './util/describeAction.ts'
export * from './util/ids.ts'
export * from './util/redact.ts'
export * from './util/sleep.ts'

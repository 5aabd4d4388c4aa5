import { type Agent, DEFAULT_AGENT_ID, type SqliteStore } from '@velmora/core'
import { InvalidInput, oneOf, record2, str } from '@velmora/ground/validate'
import type { OperatorView } from '../../shared/bridge/index.ts'
import { normaliseApp2, normaliseDirectory, normaliseDomain } from './grantEntries.ts'

/** The built-in agent, whose grants the user keeps in the settings. */
export function operatorAgent(store: SqliteStore): Agent {
  const operator = store.getAgent(DEFAULT_AGENT_ID)
  if (!operator) throw new Error('The default operator is missing. Restart Velmora.')
  return operator
}

export function operatorView(store: SqliteStore): OperatorView {
  const { id, name, purpose, grants, model } = operatorAgent(store)
  return { id, name, purpose, grants, model: model.model, effort: model.effort }
}

/** Adds or removes one program, folder or site. The change comes from the page, unchecked. */
export function changeOperatorGrants(store: SqliteStore, change: unknown, userData: string): OperatorView {
  const fields = record2(change, 'Change', ['kind', 'op', 'value'])
  const kind = oneOf(fields.kind, 'Kind', ['apps', 'directories', 'domains'])
  const op = oneOf(fields.op, 'Operation', ['add', 'remove'])
  const operator = operatorAgent(store)
  const entries = operator.grants[kind]
  const changed =
    op === 'remove'
      ? without(entries, fields.value)
      : withEntry(entries, normalise[kind](fields.value, userData))
  store.upsertAgent({
    ...operator,
    grants: { ...operator.grants, [kind]: changed },
    updatedAt: new Date().toISOString(),
  })
  return operatorView(store)
}

const normalise = { apps: normaliseApp2, directories: normaliseDirectory, domains: normaliseDomain }

function withEntry(entries: readonly string[], entry: string): readonly string[] {
  return entries.includes(entry) ? entries : [...entries, entry]
}

function without(entries: readonly string[], value: unknown): readonly string[] {
  // An approval can have added a path that is longer than what is typed, or ends in a blank.
  const entry = entries.find(each => each === value) ?? str(value, 'The entry', { max: 1000 })
  if (!entries.includes(entry)) throw new InvalidInput('That entry is no longer in the list.')
  return entries.filter(each => each !== entry)
}

import type { DatabaseSync } from 'node:sqlite'

/** What the user knows the rows of some tables as. */
interface Kind {
  readonly tables: readonly string[]
  /** Before the name of one. */
  readonly one?: string
  readonly some: string
}

/** The most important first. */
const KINDS: readonly Kind[] = [
  { tables: ['tasks'], one: 'the task', some: 'some tasks' },
  { tables: ['schedules'], one: 'the schedule', some: 'some schedules' },
  { tables: ['agents'], one: 'the agent', some: 'some agents' },
  { tables: ['connections'], one: 'the connection', some: 'some connections' },
  { tables: ['settings'], some: 'some settings' },
  { tables: ['policy_rules'], some: 'some permissions' },
  { tables: ['approvals'], some: 'some approvals' },
  { tables: ['memories'], some: 'some memories' },
  { tables: ['task_messages', 'tool_calls', 'events'], one: 'steps of', some: 'steps of some tasks' },
  { tables: ['schedule_runs'], some: 'some runs of schedules' },
  { tables: ['usage_ledger'], some: 'some of what was spent' },
  { tables: ['profile_facts', 'suggestions'], some: 'some of your work profile' },
  { tables: ['observations'], some: 'some of what was observed' },
  { tables: ['device_orders'], some: 'some orders of your devices' },
]

const MOST_NAMED = 3

/** Gathers what a rescue has to leave out, to be named to the user. */
export class Losses {
  /** By table, then by what can still be read of a row: its task's id, or its record's text. */
  readonly #rows = new Map<string, Set<string>>()

  add(table: string, readable = ''): void {
    const rows = this.#rows.get(table) ?? new Set()
    this.#rows.set(table, rows.add(readable))
  }

  /** As in "the task “Tidy Downloads”". */
  named(rescued: DatabaseSync): readonly string[] {
    const task = rescued.prepare("SELECT json_extract(data, '$.title') AS title FROM tasks WHERE id = ?")
    return KINDS.flatMap(({ tables, one, some }) => {
      const rows = tables.flatMap(table => [...(this.#rows.get(table) ?? [])])
      const names = new Set(rows.map(row => task.get(row)?.title ?? nameIn(row)))
      const known = one ? [...names].filter(name => name !== undefined).slice(0, MOST_NAMED) : []
      const others = names.size > known.length
      return [
        ...known.map(name => `${one} “${name}”`),
        ...(others ? [known.length > 0 ? some.replace('some', 'more') : some] : []),
      ]
    })
  }
}

/** Of a record that is no JSON any more. What it holds may have names, too. */
function nameIn(text: string): string | undefined {
  return /^[^[]*?"(?:title|name)":"([^"\\\p{C}\uFFFD]+)"/u.exec(text)?.[1]
}

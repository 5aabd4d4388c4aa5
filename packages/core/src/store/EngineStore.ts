import type { Json } from '@velmora/ground/json'
import type { TranscriptMessage } from '../agent/contract.ts'
import type { PolicyRule } from '../policy/rules.ts'
import type { Agent } from '../types/agent.ts'
import type { Approval } from '../types/approval.ts'
import type { TaskEvent, TaskEventData, TaskEventKind } from '../types/events.ts'
import type { CompletedCount, Task } from '../types/task.ts'
import type { ToolCall, ToolCallState } from '../types/toolCall.ts'
import type { UsageEntry } from '../types/usage.ts'
import { condition, equals, oneOf, where } from './conditions.ts'
import { Database } from './Database.ts'
import type { StoreDriver } from './driver.ts'
import { EventLog } from './EventLog.ts'
import { RecordTable, type TableDescription } from './RecordTable.ts'
import type { ApprovalFilter, StoredMessage, TaskFilter, UsageFilter } from './records.ts'
import { Transcripts } from './Transcripts.ts'
import { type EndedFilter, selectTasks, TaskSummaries, type TaskSummary } from './taskLists.ts'
import { UsageLedger } from './UsageLedger.ts'

const TASKS: TableDescription<Task> = {
  name: 'tasks',
  label: 'Task',
  fixed: {
    root_id: task => task.rootId,
    created_at: task => task.createdAt,
    follows: task => task.follows ?? null,
    thread: ({ conversation, origin }) =>
      conversation?.id ?? (origin.kind === 'schedule' ? origin.scheduleId : null),
  },
  current: {
    parent_id: task => task.parentId,
    agent_id: task => task.agentId,
    state: task => task.state,
    updated_at: task => task.updatedAt,
  },
  stamp: 'updatedAt',
}

const TOOL_CALLS: TableDescription<ToolCall> = {
  name: 'tool_calls',
  label: 'Tool call',
  fixed: { task_id: call => call.taskId, seq: call => call.seq },
  current: { state: call => call.state },
  kept: ['taskId'],
}

const APPROVALS: TableDescription<Approval> = {
  name: 'approvals',
  label: 'Approval',
  fixed: { task_id: approval => approval.taskId, requested_at: approval => approval.requestedAt },
  current: { state: approval => approval.state },
}

const AGENTS: TableDescription<Agent> = {
  name: 'agents',
  label: 'Agent',
  current: { updated_at: agent => agent.updatedAt },
}

const RULES: TableDescription<PolicyRule> = {
  name: 'policy_rules',
  label: 'Rule',
  fixed: { created_at: rule => rule.createdAt },
}

/** As the index has it, word for word. */
const WRITES_FILE = `instr(data, '"tool":"files_write"')`
const WRITTEN_PATH = member('action.targets[0].value')

/** What the model read of a call, and the version of the file that it read of, if it did. */
export interface ResultText {
  readonly tool: string
  readonly text: string
  readonly path: string | null
  readonly version: string | null
}

/** What grows with every step is only read when a task is opened. */
const NEEDED = ['settings', 'agents', 'policy_rules', 'schedules', 'connections', 'approvals', 'tasks']

/** As a limit of SQLite's. */
const ALL = -1

/** The records of the task engine, and the settings. `SqliteStore` adds those of the other services. */
export class EngineStore {
  protected readonly db: Database
  readonly #tasks: RecordTable<Task>
  readonly #taskSummaries: TaskSummaries
  readonly #transcripts: Transcripts
  readonly #toolCalls: RecordTable<ToolCall>
  readonly #approvals: RecordTable<Approval>
  readonly #events: EventLog
  readonly #agents: RecordTable<Agent>
  readonly #rules: RecordTable<PolicyRule>
  readonly #usage: UsageLedger

  constructor(driver: StoreDriver) {
    this.db = new Database(driver)
    this.#tasks = new RecordTable(this.db, TASKS)
    this.#taskSummaries = new TaskSummaries(this.db)
    this.#transcripts = new Transcripts(this.db)
    this.#toolCalls = new RecordTable(this.db, TOOL_CALLS)
    this.#approvals = new RecordTable(this.db, APPROVALS)
    this.#events = new EventLog(this.db)
    this.#agents = new RecordTable(this.db, AGENTS)
    this.#rules = new RecordTable(this.db, RULES)
    this.#usage = new UsageLedger(this.db)
  }

  /** Sets the connection up and brings an older file up to date. */
  init(): void {
    this.db.init()
  }

  /** Fails if a table is damaged that no start can do without, or any setting. */
  check(): void {
    for (const table of NEEDED) this.db.check(table)
    for (const { value } of this.db.all<{ value: string }>('SELECT value FROM settings')) this.db.parse(value)
  }

  close(): void {
    this.db.close()
  }

  /** From here on, no power cut can undo what was committed. */
  sync(): void {
    this.db.sync()
  }

  /**
   * Commits are gathered in a log. Once it holds this many pages, the next commit also moves them into the database,
   * and everything waits for the disk meanwhile.
   */
  checkpointAfter(pages: number): void {
    this.db.exec(`PRAGMA wal_autocheckpoint = ${pages};`)
  }

  /** Commits when `work` returns, so `work` must not wait for anything. Inside another one it is a savepoint. */
  transaction<T>(work: () => T): T {
    return this.db.transaction(work)
  }

  insertTask(task: Task): void {
    this.#tasks.insert(task)
    if (task.parentId !== null) this.db.forget('delegated', task.parentId)
  }

  /** What a task has delegated, the newest first. Each of its steps asks for it. */
  delegatedTasks(taskId: string): Task[] {
    this.db.refresh()
    const known = this.db.recall<readonly string[]>('delegated', taskId)
    if (known) return known.flatMap(id => this.getTask(id) ?? [])
    const tasks = this.listTasks({ parentId: taskId })
    const ids = tasks.map(({ id }) => id)
    this.db.remember('delegated', taskId, ids, ids.join().length)
    return tasks
  }

  updateTask(id: string, patch: Partial<Task>): Task {
    this.#taskSummaries.forget(id)
    return this.#tasks.update(id, patch)
  }

  getTask(id: string): Task | null {
    return this.#tasks.get(id)
  }

  /** How these tasks stand, as far as they exist. */
  taskStates(
    ids: readonly string[],
  ): readonly Pick<Task, 'id' | 'state' | 'stateReason' | 'cause' | 'passingReason'>[] {
    const fields = ['id', 'state', 'stateReason', 'cause', 'passingReason']
    const read = `json_object(${fields.map(name => `'${name}', ${member(name)}`)})`
    return this.db
      .all<{ task: string }>(`SELECT ${read} AS task FROM tasks WHERE id IN (${ids.map(() => '?')})`, ...ids)
      .map(({ task }) => this.db.parse(task))
  }

  /** Newest first. */
  listTasks(filter: TaskFilter = {}): Task[] {
    const { sql, values } = selectTasks(filter)
    return this.#tasks.list(sql, ...values)
  }

  /** Newest first. */
  listTaskSummaries(filter: TaskFilter = {}): TaskSummary[] {
    return this.#taskSummaries.list(filter)
  }

  /** Tasks of the user that have ended, the latest first. */
  listEndedTasks(filter: EndedFilter): TaskSummary[] {
    return this.#taskSummaries.listEnded(filter)
  }

  /** The latest task of each of the latest conversations, and of each schedule among them, newest first. */
  listLatestTasks(limit: number): TaskSummary[] {
    return this.#taskSummaries.listLatest(limit)
  }

  countCompletedTasks(since: string): CompletedCount {
    return this.#taskSummaries.countCompleted(since)
  }

  /** All earlier tasks of this one's conversation, oldest first, also when the user went on from one in its middle. */
  listTasksBefore(id: string): TaskSummary[] {
    return this.#taskSummaries.listBefore(id)
  }

  /** Gives the message's position in the transcript, from 0. */
  appendMessage(taskId: string, message: TranscriptMessage): number {
    return this.#transcripts.append(taskId, message)
  }

  /** Only for a task that has ended: to a model, a conversation must stay as it was. */
  replaceMessage(taskId: string, seq: number, content: Json): void {
    this.#transcripts.replace(taskId, seq, content)
  }

  listMessages(taskId: string): readonly StoredMessage[] {
    return this.#transcripts.list(taskId)
  }

  insertToolCall(call: ToolCall): void {
    this.#toolCalls.insert(call)
    const last = this.db.recall<number>('last calls', call.taskId)
    if (last !== undefined)
      this.db.remember('last calls', call.taskId, Math.max(last, call.seq), call.taskId.length)
  }

  updateToolCall(id: string, patch: Partial<ToolCall>): ToolCall {
    return this.#toolCalls.update(id, patch)
  }

  getToolCall(id: string): ToolCall | null {
    return this.#toolCalls.get(id)
  }

  /** All, or so many after that one. */
  listToolCalls(taskId: string, afterSeq = 0, limit = ALL): ToolCall[] {
    return this.#toolCalls.list('WHERE task_id = ? AND seq > ? ORDER BY seq LIMIT ?', taskId, afterSeq, limit)
  }

  /** The calls that one message of the transcript proposed, read from the task's newest call backwards. */
  listTurnCalls(taskId: string, messageSeq: number): ToolCall[] {
    for (let count = 2; ; count *= 4) {
      const newest = this.#toolCalls.list('WHERE task_id = ? ORDER BY seq DESC LIMIT ?', taskId, count)
      const oldest = newest.at(-1)
      if (newest.length === count && oldest && oldest.messageSeq >= messageSeq) continue
      return newest.filter(call => call.messageSeq === messageSeq).reverse()
    }
  }

  /** Of all tasks, or of one delegation tree. */
  findToolCallsByState(states: readonly ToolCallState[], rootId?: string): ToolCall[] {
    if (states.length === 0) return []
    const { sql, values } = where(
      oneOf('state', states),
      rootId ? condition('(SELECT root_id FROM tasks WHERE id = task_id) = ?', rootId) : undefined,
    )
    return this.#toolCalls.list(`${sql} ORDER BY task_id, seq`, ...values)
  }

  /** The last call of the task before that one by which it saw something, other than with these tools. */
  lookBefore({ taskId, seq }: ToolCall, besides: readonly string[]): ToolCall | undefined {
    const [tool, kind] = [member('tool'), member('action.class')]
    const saw = `state = 'succeeded' AND ${kind} = 'observe' AND ${tool} NOT IN (${besides.map(() => '?')})`
    const tail = `WHERE task_id = ? AND seq < ? AND ${saw} ORDER BY seq DESC LIMIT 1`
    return this.#toolCalls.list(tail, taskId, seq, ...besides)[0]
  }

  /** What a task's last step on a file told of its version, unless its agent doesn't know all that the file holds. */
  versionSeen(taskId: string, path: string): string | undefined {
    const [version, place, isKnown] = ['version', 'path', 'isKnown'].map(name => member(`resultData.${name}`))
    const sql = `SELECT ${version} AS version FROM tool_calls INDEXED BY tool_calls_versions
      WHERE task_id = ? AND instr(data, '"version":"') AND ${place} = ? AND version IS NOT NULL AND ${isKnown} IS NULL
      ORDER BY seq DESC LIMIT 1`
    return this.db.get<{ version: string }>(sql, taskId, path)?.version
  }

  /** The results of a task that have this in their text, the latest first. */
  listResultsWith(taskId: string, text: string): readonly ResultText[] {
    const read = ['tool', 'resultText', 'resultData.path', 'resultData.version'].map(member)
    const sql = `SELECT ${read[0]} AS tool, ${read[1]} AS text, ${read[2]} AS path, ${read[3]} AS version FROM tool_calls
      WHERE task_id = ? AND instr(data, ?) AND instr(${read[1]}, ?) ORDER BY seq DESC`
    return this.db.all<ResultText>(sql, taskId, text, text)
  }

  /** Whether an agent ever put this into a file. */
  hasWritten(path: string, text: string): boolean {
    const sql = `SELECT 1 FROM tool_calls INDEXED BY tool_calls_written WHERE ${WRITES_FILE}
      AND ${WRITTEN_PATH} = ? AND instr(lower(${member('input')}), ?) LIMIT 1`
    return this.db.get(sql, path, text.toLowerCase()) !== undefined
  }

  nextToolCallSeq(taskId: string): number {
    this.db.refresh()
    const known = this.db.recall<number>('last calls', taskId)
    if (known !== undefined) return known + 1
    const sql = 'SELECT COALESCE(MAX(seq), 0) AS last FROM tool_calls WHERE task_id = ?'
    const last = this.db.get<{ last: number }>(sql, taskId)?.last ?? 0
    this.db.remember('last calls', taskId, last, taskId.length)
    return last + 1
  }

  insertApproval(approval: Approval): void {
    this.#approvals.insert(approval)
  }

  updateApproval(id: string, patch: Partial<Approval>): Approval {
    return this.#approvals.update(id, patch)
  }

  getApproval(id: string): Approval | null {
    return this.#approvals.get(id)
  }

  /** Oldest first. */
  listApprovals({ states, taskId }: ApprovalFilter = {}): Approval[] {
    const { sql, values } = where(oneOf('state', states), equals('task_id', taskId))
    return this.#approvals.list(`${sql} ORDER BY requested_at, id`, ...values)
  }

  appendEvent<Kind extends TaskEventKind>(taskId: string, kind: Kind, data: TaskEventData[Kind]): TaskEvent {
    return this.#events.append(taskId, kind, data)
  }

  /** All, or so many after that one. */
  listEvents(taskId: string, afterSeq = 0, limit = ALL): TaskEvent[] {
    return this.#events.list(taskId, afterSeq, limit)
  }

  /** Those of these kinds, of the task and of all that it delegated, as they came, whatever the clock said. */
  listFamilyEvents(taskId: string, kinds: readonly TaskEventKind[]): TaskEvent[] {
    return this.#events.listFamily(taskId, kinds)
  }

  upsertAgent(agent: Agent): void {
    this.#agents.upsert(agent)
  }

  getAgent(id: string): Agent | null {
    return this.#agents.get(id)
  }

  listAgents(): Agent[] {
    return this.#agents.list('ORDER BY id')
  }

  deleteAgent(id: string): void {
    if (this.getAgent(id)?.builtIn) throw new Error('Built-in agents cannot be deleted.')
    this.#agents.delete(id)
  }

  insertRule(rule: PolicyRule): void {
    this.#rules.insert(rule)
  }

  deleteRule(id: string): void {
    this.#rules.delete(id)
  }

  /** Oldest first. */
  listRules(): PolicyRule[] {
    return this.#rules.list('ORDER BY created_at, id')
  }

  addUsage(entry: UsageEntry): void {
    this.#usage.add(entry)
  }

  /** US dollars. */
  sumUsage(filter: UsageFilter): number {
    return this.#usage.sum(filter)
  }

  /** Undefined when the key was never set; a stored null is null. */
  getSetting(key: string): Json | undefined {
    this.db.refresh()
    const known = this.db.recall<{ readonly value: Json | undefined }>('settings', key)
    if (known) return known.value
    const row = this.db.get<{ value: string }>('SELECT value FROM settings WHERE key = ?', key)
    const value = row && this.db.parse(row.value)
    this.db.remember('settings', key, { value }, row?.value.length ?? 0)
    return value
  }

  setSetting(key: string, value: Json): void {
    this.db.run(
      'INSERT INTO settings (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      key,
      JSON.stringify(value),
    )
    this.db.forget('settings', key)
  }
}

/** Of a record that is stored as JSON. Indexes are found by these very words. */
function member(path: string): string {
  return `json_extract(data, '$.${path}')`
}

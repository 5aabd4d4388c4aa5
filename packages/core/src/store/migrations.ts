export interface Migration {
  readonly version: number
  readonly sql: string
}

/** Tells which migrations were applied, so it comes before the first. */
export const SCHEMA_VERSION = 'CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL);'

/** Applied in order, each once. A published migration never changes; a new need is a new migration. */
export const MIGRATIONS: readonly Migration[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE tasks (
        id TEXT NOT NULL PRIMARY KEY,
        root_id TEXT NOT NULL,
        parent_id TEXT,
        agent_id TEXT NOT NULL,
        state TEXT NOT NULL,
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL,
        data TEXT NOT NULL
      );
      CREATE INDEX tasks_state ON tasks (state);
      CREATE INDEX tasks_parent ON tasks (parent_id);
      CREATE INDEX tasks_created ON tasks (created_at);

      CREATE TABLE task_messages (
        task_id TEXT NOT NULL,
        seq INTEGER NOT NULL,
        role TEXT NOT NULL,
        content TEXT NOT NULL,
        created_at TEXT NOT NULL,
        PRIMARY KEY (task_id, seq)
      );

      CREATE TABLE tool_calls (
        id TEXT NOT NULL PRIMARY KEY,
        task_id TEXT NOT NULL,
        seq INTEGER NOT NULL,
        state TEXT NOT NULL,
        data TEXT NOT NULL,
        UNIQUE (task_id, seq)
      );
      CREATE INDEX tool_calls_state ON tool_calls (state);

      CREATE TABLE approvals (
        id TEXT NOT NULL PRIMARY KEY,
        task_id TEXT NOT NULL,
        state TEXT NOT NULL,
        requested_at TEXT NOT NULL,
        data TEXT NOT NULL
      );
      CREATE INDEX approvals_state ON approvals (state);
      CREATE INDEX approvals_task ON approvals (task_id);

      CREATE TABLE events (
        id TEXT NOT NULL PRIMARY KEY,
        task_id TEXT NOT NULL,
        seq INTEGER NOT NULL,
        at TEXT NOT NULL,
        kind TEXT NOT NULL,
        data TEXT NOT NULL,
        UNIQUE (task_id, seq)
      );

      CREATE TABLE agents (id TEXT NOT NULL PRIMARY KEY, updated_at TEXT NOT NULL, data TEXT NOT NULL);

      CREATE TABLE policy_rules (id TEXT NOT NULL PRIMARY KEY, created_at TEXT NOT NULL, data TEXT NOT NULL);

      CREATE TABLE usage_ledger (
        id TEXT NOT NULL PRIMARY KEY,
        at TEXT NOT NULL,
        task_id TEXT,
        agent_id TEXT,
        category TEXT NOT NULL,
        amount_usd REAL NOT NULL,
        detail TEXT NOT NULL
      );
      CREATE INDEX usage_at ON usage_ledger (at);

      CREATE TABLE settings (key TEXT NOT NULL PRIMARY KEY, value TEXT NOT NULL);
    `,
  },
  {
    version: 2,
    sql: `
      CREATE TABLE schedules (id TEXT NOT NULL PRIMARY KEY, created_at TEXT NOT NULL, data TEXT NOT NULL);
      CREATE TABLE schedule_runs (
        id TEXT NOT NULL PRIMARY KEY,
        schedule_id TEXT NOT NULL,
        decided_at TEXT NOT NULL,
        data TEXT NOT NULL
      );
      CREATE INDEX schedule_runs_by_schedule ON schedule_runs (schedule_id, decided_at);
    `,
  },
  {
    version: 3,
    sql: `
      CREATE TABLE memories (
        id TEXT NOT NULL PRIMARY KEY,
        agent_id TEXT,
        created_at TEXT NOT NULL,
        data TEXT NOT NULL
      );
      CREATE INDEX memories_by_agent ON memories (agent_id, created_at);
    `,
  },
  {
    version: 4,
    sql: `
      CREATE TABLE connections (id TEXT NOT NULL PRIMARY KEY, created_at TEXT NOT NULL, data TEXT NOT NULL);
    `,
  },
  {
    version: 5,
    sql: `
      CREATE TABLE profile_facts (id TEXT NOT NULL PRIMARY KEY, created_at TEXT NOT NULL, data TEXT NOT NULL);
      CREATE TABLE suggestions (id TEXT NOT NULL PRIMARY KEY, created_at TEXT NOT NULL, data TEXT NOT NULL);
    `,
  },
  {
    version: 6,
    sql: `
      CREATE TABLE observations (id TEXT NOT NULL PRIMARY KEY, day TEXT NOT NULL, data TEXT NOT NULL);
      CREATE INDEX observations_by_day ON observations (day);
    `,
  },
  {
    version: 7,
    sql: 'CREATE INDEX tasks_root ON tasks (root_id);',
  },
  {
    version: 8,
    sql: `
      CREATE TABLE device_orders (
        seq INTEGER PRIMARY KEY,
        device_id TEXT NOT NULL,
        nonce TEXT NOT NULL,
        at TEXT NOT NULL,
        signature TEXT NOT NULL,
        answer TEXT NOT NULL,
        UNIQUE (device_id, nonce)
      );
    `,
  },
  {
    version: 9,
    // Only of tasks that have ended: the work of the others never writes it.
    sql: `
      CREATE INDEX tasks_ended ON tasks (updated_at, state)
      WHERE parent_id IS NULL AND state IN ('completed', 'failed', 'cancelled');
    `,
  },
  {
    version: 10,
    // Looking for the name first spares the parsing of most tasks, which would take seconds.
    sql: `
      ALTER TABLE tasks ADD COLUMN follows TEXT;
      UPDATE tasks SET follows = json_extract(data, '$.follows') WHERE data LIKE '%"follows":%';
      CREATE INDEX tasks_follows ON tasks (follows) WHERE follows IS NOT NULL;
    `,
  },
  {
    version: 11,
    // Null where a task stands for itself: writing every row anew would take long.
    sql: `
      ALTER TABLE tasks ADD COLUMN thread TEXT;
      UPDATE tasks SET thread = json_extract(data, '$.origin.scheduleId') WHERE data LIKE '%"scheduleId":%';
      WITH RECURSIVE conversation (id, thread) AS (
        SELECT DISTINCT follows, follows FROM tasks AS later
        WHERE follows IS NOT NULL AND (SELECT follows FROM tasks WHERE id = later.follows) IS NULL
        UNION SELECT tasks.id, conversation.thread FROM conversation CROSS JOIN tasks ON tasks.follows = conversation.id
      )
      UPDATE tasks SET thread = conversation.thread FROM conversation
      WHERE tasks.id = conversation.id AND tasks.id <> conversation.thread;
      CREATE INDEX tasks_threads ON tasks (created_at, thread, id) WHERE parent_id IS NULL;
    `,
  },
  {
    version: 12,
    sql: `
      CREATE INDEX tool_calls_written ON tool_calls (json_extract(data, '$.action.targets[0].value'))
      WHERE instr(data, '"tool":"files_write"');
    `,
  },
  {
    version: 13,
    sql: `
      CREATE INDEX tool_calls_versions ON tool_calls (task_id, json_extract(data, '$.resultData.path'), seq)
      WHERE instr(data, '"version":"');
    `,
  },
  {
    version: 14,
    sql: `
      CREATE INDEX tasks_undone ON tasks (id)
      WHERE parent_id IS NULL AND instr(data, '"cause":{"kind":"undone"');
    `,
  },
]

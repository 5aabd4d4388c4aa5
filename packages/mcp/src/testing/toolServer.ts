import { fileURLToPath } from 'node:url'
import type { JsonRecord } from '@velmora/ground/json'
import type { McpServerSpec } from '../spec.ts'

/** What the test server does; see server.mjs. */
interface Behaviour {
  /**
   * Its tools, page by page: names, or whole tools. "exit", "hang", "leave", "pid" and "environment" do as they say;
   * "grow" adds one more, "work" reports progress every 100 ms, as often as its `steps` say, "picture" gives 20 MB,
   * "endless" never stops, and after "stuck" the server answers nothing more.
   */
  readonly pages?: readonly (readonly (string | JsonRecord)[])[]
  /** Exits with this code at once. */
  readonly crash?: number
  /** Answers nothing. */
  readonly silent?: boolean
  /** Answers only after so many milliseconds. */
  readonly signIn?: number
  /** What it writes to its error output first. */
  readonly errors?: readonly string[]
  /** Whole answers to calls of tools. */
  readonly results?: JsonRecord
}

const PROGRAM = fileURLToPath(new URL('server.mjs', import.meta.url))

/** How to start a tool server that behaves so. */
export function testServer(behaviour: Behaviour = {}) {
  return { command: process.execPath, args: [PROGRAM, JSON.stringify(behaviour)] }
}

/** The protocol's own server for trying clients, as its makers publish it. */
export function publicServer() {
  const program = import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js')
  return { command: process.execPath, args: [fileURLToPath(program), 'stdio'] }
}

export function serverSpec(more: Partial<McpServerSpec> = {}): McpServerSpec {
  return { id: 'conn-test', title: 'Notes', ...testServer(), startupTimeoutMs: 20_000, ...more }
}

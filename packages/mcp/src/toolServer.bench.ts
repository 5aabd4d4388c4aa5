import { performance } from 'node:perf_hooks'
import { toolContext } from '@velmora/core/testing'
import { ChildProgram } from '@velmora/ground'
import { median, type Report } from '../../../test/support/benchmark.ts'
import { McpServerConnection } from './McpServerConnection.ts'
import { McpToolProvider } from './McpToolProvider.ts'
import { serverSpec, testServer } from './testing/toolServer.ts'

const CALLS = 1_000
const INPUT = { message: 'Hello' }

/** What a call of a server's tool costs beside the server's own work. */
export default async function bench(report: Report): Promise<void> {
  const alone = await timeServerAlone()
  const provided = await timeProvider()
  report({
    name: 'One call of a tool server beyond the server’s own time',
    value: `${(provided - alone).toFixed(2)} ms`,
    against: `at most 5 ms (${provided.toFixed(2)} and ${alone.toFixed(2)} ms)`,
  })
}

async function timeProvider(): Promise<number> {
  const provider = new McpToolProvider(new McpServerConnection(serverSpec()), [
    {
      mcpName: 'echo',
      name: 'echo',
      title: 'Echo',
      category: 'connection',
      background: true,
      readOnly: true,
      idempotent: true,
      timeoutMs: 10_000,
      classify: () => {
        throw new Error('Nobody asks.')
      },
    },
  ])
  await provider.start()
  const time = await timeCalls(() => provider.execute('echo', INPUT, toolContext()))
  await provider.stop()
  return time
}

/** The same calls, written to the program and read from it without any client. */
async function timeServerAlone(): Promise<number> {
  const { command, args } = testServer()
  let answered = (_line: string) => {}
  const program = await ChildProgram.start({
    file: command,
    args,
    env: {},
    onLine: line => answered(line),
  })
  await new Promise(resolve => (answered = resolve))
  const request = { jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name: 'echo', arguments: INPUT } }
  const time = await timeCalls(() => {
    program.write(`${JSON.stringify(request)}\n`)
    return new Promise(resolve => (answered = resolve))
  })
  await program.end()
  return time
}

/** The median in milliseconds, once everything is warm. */
async function timeCalls(call: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let count = 0; count < CALLS; count++) {
    const start = performance.now()
    await call()
    times.push(performance.now() - start)
  }
  return median(times.slice(CALLS / 10))
}

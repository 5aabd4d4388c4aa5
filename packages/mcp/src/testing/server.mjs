// A tool server that behaves as the JSON text in its first argument says, also where the protocol's library wouldn't.
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

const {
  pages = [['echo']],
  crash,
  silent,
  signIn,
  errors = [],
  results = {},
} = JSON.parse(process.argv[2] ?? '{}')
for (const text of errors) process.stderr.write(text)
if (crash) process.exit(crash)
if (signIn) await new Promise(resolve => setTimeout(resolve, signIn))
console.log('Some servers also write their log here.')

const methods = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion,
    capabilities: { tools: {} },
    serverInfo: { name: 'test', version: '1.2.3' },
  }),
  ping: () => ({}),
  'tools/list': ({ cursor = '0' }) => ({
    tools: pages[cursor].map(tool =>
      typeof tool === 'string' ? { name: tool, inputSchema: { type: 'object' } } : tool,
    ),
    ...(pages[Number(cursor) + 1] && { nextCursor: String(Number(cursor) + 1) }),
  }),
  'tools/call': ({ name, arguments: given }) =>
    results[name] ?? { content: [{ type: 'text', text: tools[name]?.() ?? JSON.stringify(given) }] },
}

const tools = {
  exit: () => process.exit(7),
  /** Leaves a program running that outlives its parent. */
  leave: () => String(spawn('sleep', ['60'], { stdio: 'ignore' }).pid),
  pid: () => String(process.pid),
  /** Has one more tool from then on, and says so. */
  grow: () => {
    pages[0].push('grown')
    console.log(JSON.stringify({ jsonrpc: '2.0', method: 'notifications/tools/list_changed' }))
    return 'Grown.'
  },
  environment: () => JSON.stringify(process.env),
  stuck: () => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0),
  picture: () => 'A'.repeat(20_000_000),
  endless: () => void process.stdout.write('A'.repeat(1_000_000), tools.endless),
}

/** Reports progress every 100 ms, as often as it is told, and then says "Done.". */
async function work(id, { arguments: { steps }, _meta }) {
  for (let progress = 1; progress <= steps; progress++) {
    await new Promise(resolve => setTimeout(resolve, 100))
    const params = { progressToken: _meta?.progressToken, progress }
    console.log(JSON.stringify({ jsonrpc: '2.0', method: 'notifications/progress', params }))
  }
  const result = { content: [{ type: 'text', text: 'Done.' }] }
  console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
}

for await (const line of createInterface({ input: process.stdin })) {
  const { id, method, params = {} } = JSON.parse(line)
  if (id === undefined || silent || params.name === 'hang') continue
  if (params.name === 'work') void work(id, params)
  else console.log(JSON.stringify({ jsonrpc: '2.0', id, result: methods[method](params) }))
}

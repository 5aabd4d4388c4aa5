import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { sampleAction, toolContext } from '@velmora/core/testing'
import type { ToolInput } from '@velmora/core/tools'
import { ChildProgram } from '@velmora/ground'
import { median, type Report } from '../../../test/support/benchmark.ts'
import { createBrowserProvider } from './createBrowserProvider.ts'
import { type BrowserOptions, resolveBrowserOptions } from './launch/BrowserOptions.ts'
import { prepareProfile } from './launch/prepareProfile.ts'
import { buildServerSpec } from './launch/serverSpec.ts'
import { realBrowser } from './testing/realBrowser.ts'

const PAGE = `<!doctype html><title>Long list</title><button>Next</button>${'<p>A line with <a href="/a">a link</a></p>'.repeat(300)}`

/**
 * What a step in the browser costs beside the automation server's own work on it. A browser's times vary by more than
 * that, so the real server's answers are recorded first, and Velmora then works on those.
 */
export default async function bench(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const options = realBrowser(folder)
  const server = await recordServer(options)
  const replay = join(folder, 'replay.mjs')
  writeFileSync(replay, `const answers = ${JSON.stringify(server.answers)};\n(${answerFrom})(answers)`)
  const provider = createBrowserProvider({ ...options, cliPath: replay })
  await provider.start()
  await provider.execute('browser_navigate', { url: 'localhost' }, toolContext())
  for (const [name, tool, input] of [
    ['A snapshot of 900 elements', 'browser_snapshot', {}],
    ['A click', 'browser_click', { ref: server.ref }],
  ] as const) {
    const times: number[] = []
    for (let round = 0; round < 220; round++) {
      const start = performance.now()
      const ctx = toolContext()
      provider
        .list()
        .find(each => each.name === tool)
        ?.classify(input, ctx)
      const { ok } = await provider.execute(tool, input, ctx)
      if (!ok) throw new Error(`${tool} failed.`)
      if (round >= 20) times.push(performance.now() - start)
    }
    report({
      name: `${name} in the browser beyond the server’s time`,
      value: `${median(times).toFixed(2)} ms`,
      against: `at most 10 ms (the server needs ${server.times[tool].toFixed(0)} ms)`,
    })
  }
  await provider.stop()
  await pressInTurns(report, options)
  rmSync(folder, { recursive: true, force: true })
}

/** What it costs that nobody knows what a button does, in the real browser, on a page that puts nothing off. */
async function pressInTurns(report: Report, options: BrowserOptions): Promise<void> {
  const site = await serve('<!doctype html><button onclick="this.title += 1">Meadow</button>')
  const provider = createBrowserProvider(options)
  await provider.start()
  await provider.execute('browser_navigate', { url: site.url }, toolContext())
  const { content } = await provider.execute('browser_snapshot', {}, toolContext())
  const input = { ref: /button .*\[ref=(\w+)\]/.exec(JSON.stringify(content))?.[1] }
  const times = { agreed: [] as number[], tried: [] as number[] }
  for (let round = 0; round < 40; round++) {
    const kind = round % 2 === 0 ? 'agreed' : 'tried'
    const ctx = toolContext()
    const seen = await provider.foresee('browser_click', input, ctx)
    const details = (seen.possible && seen.details) || []
    const approved = { action: sampleAction(), details, requestedAt: new Date().toISOString() }
    const start = performance.now()
    const { ok } = await provider.execute(
      'browser_click',
      input,
      kind === 'agreed' ? { ...ctx, approved } : ctx,
    )
    if (!ok) throw new Error('The press failed.')
    times[kind].push(performance.now() - start)
  }
  await provider.stop()
  site.close()
  const [plain, tried] = [median(times.agreed), median(times.tried)]
  report({
    name: 'A press that has to be tried, beyond one that the user agreed to',
    value: `${(tried - plain).toFixed(0)} ms`,
    against: `at most 500 ms (the other takes ${plain.toFixed(0)} ms)`,
  })
}

async function serve(page: string) {
  const site = createServer((_, response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end(page)
  })
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve))
  const { port } = site.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}/`, close: () => site.close() }
}

/** The answers of the real server on a real page, by method or tool, and how long it took for them. */
async function recordServer(options: BrowserOptions) {
  const site = await serve(PAGE)
  mkdirSync(options.outputDir, { recursive: true })
  const settings = resolveBrowserOptions(options)
  await prepareProfile(settings.profileDir)
  const { command, args, env, cwd = '' } = buildServerSpec(settings)
  let answered = (_line: string) => {}
  const program = await ChildProgram.start({
    file: command,
    args,
    env: { ...process.env, ...env },
    cwd,
    // Notifications have no id.
    onLine: line => line.includes('"id":1') && answered(line),
  })
  const answers: Record<string, unknown> = {}
  const ask = async (method: string, params: object, name = method) => {
    program.write(`${JSON.stringify({ jsonrpc: '2.0', id: 1, method, params })}\n`)
    const line = await new Promise<string>(resolve => (answered = resolve))
    answers[name] = JSON.parse(line).result
    return line
  }
  const timeOf = async (name: string, input: ToolInput) => {
    const start = performance.now()
    await ask('tools/call', { name, arguments: input }, name)
    return performance.now() - start
  }

  const clientInfo = { name: 'bench', version: '1' }
  await ask('initialize', { protocolVersion: '2025-06-18', capabilities: {}, clientInfo })
  program.write(`${JSON.stringify({ jsonrpc: '2.0', method: 'notifications/initialized' })}\n`)
  await ask('tools/list', {})
  await timeOf('browser_navigate', { url: site.url })
  const snapshot = await ask('tools/call', { name: 'browser_snapshot', arguments: {} }, 'browser_snapshot')
  const ref = /button \\"Next\\" \[ref=(\w+)\]/.exec(snapshot)?.[1] ?? ''
  // A click first looks at its element again.
  await ask('tools/call', { name: 'browser_snapshot', arguments: { target: ref, boxes: true } }, 'look')
  const times = {
    browser_snapshot: await timeOf('browser_snapshot', { boxes: true }),
    browser_click: await timeOf('browser_click', { target: ref }),
  }
  await program.end()
  site.close()
  return { answers, ref, times }
}

/** Becomes a program of its own, which answers every request at once, and gives its only tab to whoever asks for one. */
const answerFrom = `answers => {
  let rest = ''
  let line
  const claim = async code => {
    line = JSON.parse(/\\{"url":"http[^}]*\\}/.exec(code)?.[0] ?? 'null') ?? line
    const owner = /claim\\(page, "([^"]*)"/.exec(code)?.[1]
    if (!owner) return undefined
    const body = JSON.stringify({ kind: 'tabs', tabs: [{ id: 'tab', owner }] })
    await fetch(line.url, { method: 'POST', headers: { authorization: line.key }, body })
    return { content: [{ type: 'text', text: 'All is as it should be. tab' }], isError: true }
  }
  process.stdin.on('data', async data => {
    const lines = (rest + data).split('\\n')
    rest = lines.pop()
    for (const { id, method, params } of lines.map(line => JSON.parse(line))) {
      const { target, code } = params?.arguments ?? {}
      const result = (code && (await claim(code))) ||
        answers[target && params.name === 'browser_snapshot' ? 'look' : params?.name ?? method]
      if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result: result ?? { content: [] } }))
    }
  })
}`

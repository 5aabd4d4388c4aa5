import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { timeBareBrowser } from '../../test/support/bareBrowser.ts'
import { median, type Report } from '../../test/support/benchmark.ts'
import { buildApp } from '../../test/support/buildApp.ts'
import { startDesktop } from '../../test/support/desktop.ts'
import { removeFolder } from '../../test/support/removeFolder.ts'
import { fillStore, STORED } from './testing/fillStore.ts'

const RUNS = 7

/** The real application on a desktop of its own, beside the browser alone. */
export default async function bench(report: Report) {
  const desktop = await startDesktop()
  const data = mkdtempSync(join(tmpdir(), 'velmora-start-'))
  const app = await buildApp('src/main/testing/timedStart.ts')
  try {
    const userData = join(data, 'velmora')
    const connectedData = join(data, 'connected')
    for (const folder of [userData, connectedData]) mkdirSync(folder, { recursive: true })
    await fillStore(join(userData, 'velmora.db'), { connections: 0 })
    await fillStore(join(connectedData, 'velmora.db'))
    // Node.js reads a company's certificates at every start, which takes it 40 ms. Most computers have none.
    const env = { ...desktop.env, VELMORA_USER_DATA: userData, NODE_EXTRA_CA_CERTS: undefined }

    const starts: Start[] = []
    const connected: number[] = []
    const bare: number[] = []
    // The first run of each makes its profile and doesn't count.
    for (let run = 0; run <= RUNS; run++) {
      const empty = await timeBareBrowser(join(data, 'browser'), env)
      const start = await timeStart(app.program, env)
      const withServers = await timeStart(app.program, { ...env, VELMORA_USER_DATA: connectedData })
      if (run > 0) {
        bare.push(empty)
        starts.push(start)
        connected.push(withServers.ready)
      }
    }
    const ready = median(starts.map(start => start.ready))
    const browser = median(bare)
    report({
      name: 'from process start to the ready page',
      value: `${Math.round(ready)} ms`,
      against: `${(ready / browser).toFixed(2)} times the bare browser's ${Math.round(browser)} ms; at most 1.25 times`,
    })
    report({
      name: `the same with ${STORED.connections} connected tool servers`,
      value: `${Math.round(median(connected))} ms`,
      against: 'no longer than without them',
    })
    report({
      name: `the page asks for the newest 300 of ${STORED.tasks} tasks`,
      value: `${median(starts.map(start => start.listing)).toFixed(1)} ms`,
      against: 'at most 30 ms',
    })
    report({
      name: `the page asks for ${STORED.schedules} schedules with their runs`,
      value: `${median(starts.map(start => start.schedules)).toFixed(1)} ms`,
      against: 'at most 60 ms: the whole application waits meanwhile',
    })
  } finally {
    await desktop.stop()
    await Promise.all([app.remove(), removeFolder(data)])
  }
}

interface Start {
  /** From the process's start to the page's marker, in milliseconds. */
  readonly ready: number
  /** What the page waits for its largest request. */
  readonly listing: number
  /** What it waits for the schedules, which look into the history of their runs. */
  readonly schedules: number
}

async function timeStart(program: string, env: NodeJS.ProcessEnv): Promise<Start> {
  const startedAt = Date.now()
  const child = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = once(child, 'exit')
  for await (const line of createInterface({ input: child.stdout })) {
    const { readyAt, listing, schedules } = JSON.parse(line)
    await ended
    return { ready: readyAt - startedAt, listing, schedules }
  }
  throw new Error('The application ended before its page was ready.')
}

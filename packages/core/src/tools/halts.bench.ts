import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout } from 'node:timers/promises'
import { Redactor } from '@velmora/ground'
import type { Report } from '../../../../test/support/benchmark.ts'
import { withoutSecrets } from '../engine/calls/withoutSecrets.ts'
import { toolContext } from '../testing/toolContext.ts'
import { FilesProvider } from './builtin/files/FilesProvider.ts'
import { classifyTerminal } from './builtin/terminal/classifyCommand.ts'
import { DEFAULT_RESULT_MAX_CHARS, formatToolResult } from './resultText.ts'

/** The longest time for which nothing else can happen, the stop shortcut included, while a tool meets hostile input. */
export default async function bench(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  try {
    for (const [name, work] of Object.entries(halts(folder))) {
      await work()
      const halt = await longestHalt(work)
      report({ name, value: `${halt.toFixed(0)} ms`, against: 'at most 50 ms' })
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
}

function halts(folder: string): Readonly<Record<string, () => Promise<void> | void>> {
  const files = new FilesProvider()
  const path = join(folder, 'passwords')
  const lines = Array.from({ length: 200_000 }, (_, at) => `password=correct-horse-battery${at}`)
  const records = lines.slice(0, 100_000).map((password, id) => ({ id, password, name: 'x'.repeat(500) }))
  writeFileSync(path, `${lines.join('\n')}\nuser=ann`)
  const answer = JSON.stringify(records)
  return {
    async 'A passage in 8 MB full of passwords'() {
      const input = { path, replace: 'user=ann', content: 'user=ann' }
      await files.execute('files_write', input, toolContext({ directories: [folder] }))
    },
    'An answer of 60 MB from a tool server'() {
      const content = [{ type: 'text', text: answer }] as const
      const result = { ok: true, content, data: records, sideEffect: 'none', untrusted: true } as const
      const clean = withoutSecrets(new Redactor(), result, DEFAULT_RESULT_MAX_CHARS)
      formatToolResult('call', 'server', clean)
    },
    'A command with a million blanks'() {
      classifyTerminal({ program: 'node', args: [' \n'.repeat(500_000)], cwd: folder })
    },
  }
}

async function longestHalt(work: () => Promise<void> | void): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await setTimeout(10)
  await work()
  await setTimeout(10)
  delay.disable()
  return delay.max / 1e6
}

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { openLife } from './testing/lives.ts'

/** Runs one life of the program in a process of its own and kills that without warning. */
async function live(life: 'firstLife' | 'secondLife', file: string): Promise<void> {
  const program = `
    import { createServer } from 'vite'
    const server = { middlewareMode: true, watch: null, ws: false }
    const vite = await createServer({ configFile: false, appType: 'custom', optimizeDeps: { noDiscovery: true }, server })
    const lives = await vite.ssrLoadModule(${JSON.stringify(join(import.meta.dirname, 'testing/lives.ts'))})
    await lives.${life}(${JSON.stringify(file)})
    setInterval(() => {}, 1000)
    console.log('ready')`
  const child = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const end = once(child, 'exit')
  await Promise.race([once(child.stdout, 'data'), end])
  child.kill('SIGKILL')
  expect(await end).toEqual([null, 'SIGKILL'])
}

it('carries a task through a pause, an approval and two killed processes to its graded end', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  await live('firstLife', file)
  await live('secondLife', file)

  const { engine, close } = await openLife(file)
  const id = engine.listTasks()[0]?.id ?? ''
  const [, write] = engine.getTaskDetail(id)?.toolCalls ?? []
  expect(engine.getTaskDetail(id)).toMatchObject({
    task: {
      state: 'paused',
      pauseReason: 'recovery_needed',
      stateReason: 'Velmora stopped while a step was running. Check the result of that step, then resume.',
    },
    // The pause and the restart asked for no second approval.
    approvals: [{ state: 'approved', toolCallId: write?.id, action: { digest: write?.action?.digest } }],
  })
  expect(write?.state).toBe('uncertain')

  engine.resumeTask(id)
  await engine.idle()
  const detail = engine.getTaskDetail(id)
  expect(detail?.toolCalls.map(call => call.state)).toEqual([
    'succeeded',
    'uncertain',
    'succeeded',
    'succeeded',
  ])
  expect(detail?.task).toMatchObject({
    state: 'completed',
    result: { verification: 'verified', evidence: [{ criterion: 'There is a note', accepted: true }] },
  })
  await close()
})

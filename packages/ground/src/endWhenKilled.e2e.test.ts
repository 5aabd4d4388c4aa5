import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { isAlive } from './testing/index.ts'
import { until } from './waiting.ts'

it.skipIf(process.platform === 'win32')('a killed application leaves no program running', async () => {
  const application = `
    import { createServer } from 'vite'
    const server = { middlewareMode: true, watch: null, ws: false }
    const vite = await createServer({ configFile: false, appType: 'custom', optimizeDeps: { noDiscovery: true }, server })
    const { ChildProgram } = await vite.ssrLoadModule(${JSON.stringify(join(import.meta.dirname, 'ChildProgram.ts'))})
    const start = script => ChildProgram.start({ file: '/bin/sh', args: ['-c', script], env: {}, onLine: console.log })
    await (await start('exit')).exited
    await start('/bin/sleep 60 & echo $!; wait')`
  const child = spawn(process.execPath, ['--input-type=module', '-e', application], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const left = Number((await once(child.stdout, 'data'))[0])
  expect(isAlive(left)).toBe(true)
  child.kill('SIGKILL')
  expect(await until(() => !isAlive(left), 10_000)).toBe(true)
})

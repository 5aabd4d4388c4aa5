import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { HelperClient } from './HelperClient.ts'

/** Answers as its script says, and writes what it was asked to its error output. */
const HELPER = `#!/usr/bin/env node
const lines = require('node:readline').createInterface({ input: process.stdin })
const say = answer => process.stdout.write(JSON.stringify(answer) + '\\n')
let held
lines.on('line', line => {
  const { id, method, params } = JSON.parse(line)
  process.stderr.write(line + '\\n')
  if (method === 'hold') held = id
  if (method === 'release') {
    process.stdout.write('no JSON\\n\\n' + JSON.stringify({ id: 'x', ok: true }) + '\\n')
    say({ id: Number(id), ok: true, result: 'second' })
    say({ id: held, ok: true, result: 'first' })
  }
  if (method === 'fail') say({ id, ok: false, ...params })
  if (method === 'die') process.exit(1)
  if (method === 'noise') for (let i = 0; i < 150; i++) process.stderr.write(i + 'x'.repeat(600) + '\\n\\n')
  if (method === 'noise') say({ id, ok: true, result: 'Ω' })
})
lines.on('close', () => process.exit(0))
`

let folder: string
let client: HelperClient
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-helper-'))
  const program = join(folder, 'helper')
  writeFileSync(program, HELPER)
  chmodSync(program, 0o755)
  client = new HelperClient(program)
})
afterEach(async () => {
  await client.stop()
  rmSync(folder, { recursive: true })
})

test('matches answers by their ids, whatever else the helper writes', async () => {
  const first = client.call('hold')
  expect(await client.call('release')).toBe('second')
  expect(await first).toBe('first')
  await expect(client.call('fail', { error: 'No.', code: 'no' })).rejects.toMatchObject({
    message: 'No.',
    code: 'no',
  })
  await expect(client.call('fail')).rejects.toMatchObject({ message: 'Desktop helper error.', code: 'error' })
})

test('cancels what takes too long or is not wanted any more', async () => {
  await expect(client.call('hold', {}, { timeoutMs: 500 })).rejects.toMatchObject({
    message: 'The desktop helper did not answer "hold" in time.',
    code: 'timeout',
  })
  const stop = new AbortController()
  const call = client.call('hold', {}, { signal: stop.signal, timeoutMs: 1_000 })
  stop.abort()
  await expect(call).rejects.toMatchObject({ code: 'timeout' })
  await expect(client.call('hold', {}, { signal: stop.signal })).rejects.toBe(stop.signal.reason)
  await expect
    .poll(() => client.stderr().filter(line => line.includes('cancel')))
    .toEqual([
      '{"id":"2","method":"cancel","params":{"target":"1"}}',
      '{"id":"4","method":"cancel","params":{"target":"3"}}',
      '{"id":"5","method":"cancel","params":{"target":"3"}}',
    ])
})

test('the end of one helper fails only what was asked of it', async () => {
  const lost = client.call('hold')
  const stopped = client.stop()
  const next = client.call('hold')
  await expect(lost).rejects.toMatchObject({
    message: 'The desktop helper exited unexpectedly.',
    code: 'helper_exited',
  })
  await stopped
  expect(await client.call('release')).toBe('second')
  expect(await next).toBe('first')
  await expect(client.call('die')).rejects.toMatchObject({ code: 'helper_exited' })
  expect(client.running).toBe(false)
})

test('keeps the end of what the helper complains about, and survives one that is missing', async () => {
  expect(await client.call('noise')).toBe('Ω')
  await expect.poll(() => client.stderr().at(-1)).toMatch(/^149x{497}$/)
  expect(client.stderr()).toHaveLength(100)
  const missing = new HelperClient(join(folder, 'missing'))
  await expect(missing.call('ping', {}, { timeoutMs: 300 })).rejects.toMatchObject({ code: 'timeout' })
  expect(missing.running).toBe(false)
})

import { expect, it } from 'vitest'
import { runProgram } from './runProgram.ts'

it('starts nothing after the stop', async () => {
  const call = { args: [], cwd: '.', timeoutSeconds: 5, maxOutputBytes: 10 }
  const ended = await runProgram({ ...call, file: 'no-such-program', signal: AbortSignal.abort() })
  // A start would have failed.
  expect(ended.end).toEqual({ kind: 'aborted' })
})

it('reads each line in its own character set', async () => {
  const lines = "Buffer.concat([Buffer.from('Z\\xFCrich\\n', 'latin1'), Buffer.from('Z\\xFCrich')])"
  const args = ['-e', `process.stdout.write(${lines})`]
  const call = {
    args,
    cwd: '.',
    timeoutSeconds: 60,
    maxOutputBytes: 100,
    signal: new AbortController().signal,
  }
  expect((await runProgram({ ...call, file: process.execPath })).stdout).toBe('Z\xFCrich\nZ\xFCrich')
})

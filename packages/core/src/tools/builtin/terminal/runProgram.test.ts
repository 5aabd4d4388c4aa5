import { expect, it } from 'vitest'
import { runProgram } from './runProgram.ts'

it('starts nothing after the stop', async () => {
  const call = { args: [], cwd: '.', env: {}, timeoutSeconds: 5 }
  const ended = await runProgram({ ...call, file: 'no-such-program', signal: AbortSignal.abort() })
  // A start would have failed.
  expect(ended.end).toEqual({ kind: 'aborted' })
})

it('ends a program that the user stopped before it had begun', async () => {
  const args = ['-e', 'setTimeout(() => {}, 5_000)']
  const call = { file: process.execPath, args, cwd: '.', env: {}, timeoutSeconds: 9 }
  const run = await runProgram({
    ...call,
    signal: new AbortController().signal,
    stopped: AbortSignal.abort(),
  })
  expect(run.end).toEqual({ kind: 'stopped' })
})

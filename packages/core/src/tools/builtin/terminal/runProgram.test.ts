import { expect, it } from 'vitest'
import { runProgram } from './runProgram.ts'

it('starts nothing after the stop', async () => {
  const call = { args: [], cwd: '.', env: {}, timeoutSeconds: 5, maxOutputBytes: 10 }
  const ended = await runProgram({ ...call, file: 'no-such-program', signal: AbortSignal.abort() })
  // A start would have failed.
  expect(ended.end).toEqual({ kind: 'aborted' })
})

import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { chmodSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { temporaryFolder } from '../../../testing/temporaryFolder.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import { killTree } from '../../../util/killTree.ts'
import { Redactor } from '../../../util/redact.ts'
import { contentToText } from '../../resultText.ts'
import { TerminalProvider } from './TerminalProvider.ts'

let root = ''
beforeEach(() => {
  root = temporaryFolder()
  mkdirSync(join(root, 'bin'))
  symlinkSync(process.execPath, join(root, 'bin', 'node.exe'))
  vi.stubEnv('PATH', [join(root, 'none'), join(root, 'bin'), process.env.PATH].join(delimiter))
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const provider = new TerminalProvider()

async function run(program: string, args: readonly string[], more = {}, signal?: AbortSignal, by = provider) {
  const ctx = toolContext({ directories: [root] }, signal)
  const result = await by.execute('terminal_run', { program, args, cwd: root, ...more }, ctx)
  return { ...result, text: contentToText(result.content), notes: ctx.notes }
}

const node = (code: string, more = {}, signal?: AbortSignal) => run('node', ['-e', code], more, signal)

it('hands every argument over unchanged, and gives what the program wrote', async () => {
  const args = ['a b', '"&&"', '$HOME', '*']
  const print = 'console.log(JSON.stringify([process.cwd(), ...process.argv.slice(1)]))'
  const result = await run('Node.EXE'.toLowerCase(), ['-e', print, ...args])
  expect(result).toMatchObject({
    ok: true,
    text: `$ node.exe -e ${print} ${args.join(' ')}\n${JSON.stringify([root, ...args])}\n\n[exit code 0]`,
    data: { program: join(root, 'bin', 'node.exe'), class: 'execute', exitCode: 0, truncated: false },
    sideEffect: 'applied',
    untrusted: true,
    notes: ['Terminal: "node.exe" exited with code 0.'],
  })
})

import { join } from 'node:path'
import { afterEach, describe, expect, it } from 'vitest'
import { ChildProgram, type ProgramStart } from './ChildProgram.ts'
import { isAlive, temporaryFolder } from './testing/index.ts'
import { until } from './waiting.ts'

const started: ChildProgram[] = []
afterEach(async () => {
  await Promise.all(started.splice(0).map(program => program.end()))
})

async function start(file: string, args: readonly string[], more: Partial<ProgramStart> = {}) {
  const program = await ChildProgram.start({ file, args, env: { PATH: process.env.PATH }, ...more })
  started.push(program)
  return program
}

const node = (script: string, more?: Partial<ProgramStart>) => start(process.execPath, ['-e', script], more)

/** Runs a shell command that prints the id of something that it leaves running, and gives that id. */
async function shell(command: string): Promise<{ program: ChildProgram; left: number }> {
  let left = 0
  const program = await start('/bin/sh', ['-c', command], { onLine: line => (left = Number(line)) })
  expect(await until(() => left > 0, 10_000)).toBe(true)
  return { program, left }
}

it('speaks in lines, whatever pieces they come in, and sees only the environment that it was given', async () => {
  const lines: string[] = []
  const errorLines: string[] = []
  const program = await node(
    `process.stdin.on('data', text => process.stdout.write(text)).on('end', () => {
       process.stdout.write(Object.keys(process.env).join())
       console.error('Last words.')
       process.exitCode = 3
     })`,
    {
      env: { ONLY: 'this' },
      onLine: line => lines.push(line),
      onErrorLine: line => errorLines.push(line),
    },
  )
  const euro = Buffer.from('€\r\n')
  program.write('{"a":"\u2028')
  program.write(euro.subarray(0, 1))
  await new Promise(resolve => setTimeout(resolve, 50))
  program.write(euro.subarray(1))
  program.write('\nx')
  program.closeInput()
  expect(await program.exited).toEqual({ code: 3, signal: null })
  expect(lines).toEqual(['{"a":"\u2028€', '', 'xONLY'])
  expect(errorLines).toEqual(['Last words.'])
  expect(program.running).toBe(false)
  program.write('Nobody hears this.')
})

it('tells in one sentence why a program can’t be started', async () => {
  const missing = join(temporaryFolder(), 'missing')
  await expect(start(missing, [])).rejects.toThrow(
    `"${missing}" could not be started: it was not found. Check that it is installed.`,
  )
  await expect(node('', { cwd: missing })).rejects.toThrow(`the folder "${missing}" is missing.`)
})

describe.skipIf(process.platform === 'win32')('ending', () => {
  it('reaches what a shell started', async () => {
    const { program, left } = await shell('sleep 60 & echo $!; wait')
    await program.end()
    expect(await program.exited).toEqual({ code: null, signal: 'SIGKILL' })
    expect(await until(() => !isAlive(left), 5_000)).toBe(true)
  })

  it('reaches what an exited program left behind, which kept nobody waiting', async () => {
    const { program, left } = await shell('sleep 60 & echo $!')
    expect(await program.exited).toEqual({ code: 0, signal: null })
    expect(isAlive(left)).toBe(true)
    await program.end()
    await program.closed
    expect(await until(() => !isAlive(left), 5_000)).toBe(true)
  })

  it.runIf(process.platform === 'linux')('reaches what has begun a session of its own', async () => {
    const { program, left } = await shell('setsid sh -c "echo \\$\\$; exec sleep 60" & sleep 60')
    expect(await program.end()).toBe(true)
    expect(await until(() => !isAlive(left), 5_000)).toBe(true)
  })

  it('asks first when there is time, and kills what doesn’t listen', async () => {
    const polite = await shell('trap "exit 7" TERM; echo $$; while :; do sleep 0.05; done')
    await polite.program.end(10_000)
    expect(await polite.program.exited).toEqual({ code: 7, signal: null })
    const deaf = await shell('trap "" TERM; echo $$; while :; do sleep 0.05; done')
    await deaf.program.end(200)
    expect(await deaf.program.exited).toEqual({ code: null, signal: 'SIGKILL' })
  })
})

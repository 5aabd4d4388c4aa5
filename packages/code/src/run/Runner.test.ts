import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { until } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RunEvent } from '../types/index.ts'
import { AskProgram } from './AskProgram.ts'
import { plain } from './plain.ts'
import { Runner } from './Runner.ts'
import { shellFor } from './shellFor.ts'

// The user's own start-up files would take their time.
beforeEach(() => void vi.stubEnv('SHELL', '/bin/sh'))
afterEach(() => void vi.unstubAllEnvs())

function start() {
  const events: RunEvent[] = []
  const folder = temporaryFolder()
  return { events, folder, runner: new Runner(event => events.push(event)) }
}

const isGone = (pid: string) => {
  try {
    // A process that nobody has asked about yet still has its id.
    return readFileSync(`/proc/${Number(pid)}/stat`, 'utf8').includes(') Z')
  } catch {
    return true
  }
}

test('a command tells its start, its output in batches, and its end', async () => {
  const { runner, events, folder } = start()
  const { runId, completion } = runner.start(
    'for i in 1 2 3; do printf $i; done; printf é >&2; exit 3',
    folder,
  )
  expect(runId).toMatch(/^run_[0-9a-f]{12}$/)
  const { code, output } = await completion
  expect(code).toBe(3)
  expect([...output].sort().join('')).toBe('123é')
  const command = 'for i in 1 2 3; do printf $i; done; printf é >&2; exit 3'
  expect(events).toEqual([
    { runId, t: 'start', command, label: command, cwd: folder },
    { runId, t: 'data', data: output },
    { runId, t: 'exit', code: 3, ms: expect.any(Number) },
  ])
})

test('a shell that is missing ends the run once, with the reason', async () => {
  vi.stubEnv('SHELL', '/no/such/shell')
  const { runner, events, folder } = start()
  const { code, output } = await runner.start('ls', folder, { label: 'List' }).completion
  expect(code).toBeNull()
  expect(output).toContain('/no/such/shell')
  expect(events.map(({ t }) => t)).toEqual(['start', 'data', 'exit'])
  expect(events[0]).toMatchObject({ label: 'List' })
})

test('a command takes input, also none when it has ended', async () => {
  const { runner, folder } = start()
  const { runId, completion } = runner.start('read line; echo "got $line"', folder)
  await runner.input(runId, 'hello\n')
  expect((await completion).output).toBe('got hello\n')
  await runner.input(runId, 'more\n')
  await runner.kill(runId)
})

test('git asks whoever has started a command for a name, a password and a message, and nobody else', async () => {
  for (const name of ['SSH_ASKPASS', 'GIT_ASKPASS']) vi.stubEnv(name, undefined)
  vi.stubEnv('GIT_CONFIG_GLOBAL', '/dev/null')
  const events: RunEvent[] = []
  const folder = temporaryFolder()
  const ask = new AskProgram(join(folder, "it's new/ask"))
  const runner = new Runner(event => events.push(event), ask)
  const question = (count: number) =>
    events.flatMap(event => (event.t === 'ask' && event.question) || [])[count]
  const command = "printf 'url=https://example.com\\n\\n' | git credential fill"
  const { runId, completion } = runner.start(command, folder, { mayAsk: true })
  const answers = ['ana', ' $(touch x)"é ']
  for (const [index, answer] of answers.entries()) {
    await until(() => question(index) !== undefined, 20_000)
    await runner.answer(runId, 'another', 'no')
    await runner.answer(runId, question(index)?.id ?? '', answer)
  }
  const { code, output } = await completion
  expect(code).toBe(0)
  expect(output).toContain(`username=ana\npassword=${answers[1]}\n`)
  expect([question(0), question(1)]).toMatchObject([
    { text: "Username for 'https://example.com': ", hidden: false },
    { text: "Password for 'https://ana@example.com': ", hidden: true },
  ])

  const asked = events.length
  expect(await runner.collect(command, folder, 20_000)).toMatchObject({ code: 128 })
  expect(events.slice(asked).map(({ t }) => t)).not.toContain('ask')

  const message =
    'git init -q; git -c user.name=a -c user.email=a@b commit --allow-empty; git log --format=%B'
  const commit = runner.start(message, folder, { mayAsk: true })
  await until(() => question(2) !== undefined, 20_000)
  expect(question(2)?.draft).toContain('# Please enter the commit message')
  await runner.answer(commit.runId, question(2)?.id ?? '', "It's\n\nnew\n# not this\n")
  expect((await commit.completion).output).toMatch(/\nIt's\n\nnew\n\n$/)
  expect(await runner.collect(message, folder, 20_000)).toMatchObject({
    output: expect.stringContaining('empty commit message'),
  })

  const stopped = runner.start(command, folder, { mayAsk: true })
  await until(() => question(3) !== undefined, 20_000)
  await runner.kill(stopped.runId)
  await stopped.completion
  const isOver = () => events.some((event, at) => at > asked && event.t === 'ask' && event.question === null)
  expect(await until(isOver, 20_000)).toBe(true)
})

test('stopping reaches everything that a command started', async () => {
  const { runner, folder } = start()
  const script = `sh -c 'sh -c "echo \\$\\$ > deep; sleep 60" & sleep 60' & sleep 60`
  const { runId, completion } = runner.start(script, folder)
  const deep = join(folder, 'deep')
  await until(() => existsSync(deep) && readFileSync(deep, 'utf8') !== '', 20_000)
  await runner.kill(runId)
  expect((await completion).code).toBeNull()
  expect(await until(() => isGone(readFileSync(deep, 'utf8')), 20_000)).toBe(true)
})

test('a limited command ends soon after its time, even one that refuses to', async () => {
  const { runner, events, folder } = start()
  // The second process leaves the group and holds the output open.
  const stubborn = `trap '' TERM; setsid sleep 30 & while :; do sleep 1; done`
  const began = performance.now()
  expect(await runner.collect(stubborn, folder, 300)).toMatchObject({ code: null, timedOut: true })
  expect(performance.now() - began).toBeLessThan(25_000)
  expect(events.filter(({ t }) => t === 'exit')).toHaveLength(1)
})

test('a signal ends a command, also before it starts', async () => {
  const { runner, events, folder } = start()
  const controller = new AbortController()
  const run = runner.collect('sleep 60', folder, 60_000, controller.signal)
  controller.abort()
  expect(await run).toMatchObject({ code: null, timedOut: false })
  const before = events.length
  await expect(runner.collect('touch file', folder, 60_000, controller.signal)).rejects.toThrow()
  expect(events).toHaveLength(before)
})

test('a flood of output leaves the program free, and its end is kept', async () => {
  const { runner, events, folder } = start()
  let longest = 0
  // The time that this program itself worked: others may keep the processors busy.
  let last = process.cpuUsage()
  const clock = setInterval(() => {
    const { user, system } = process.cpuUsage(last)
    longest = Math.max(longest, (user + system) / 1_000)
    last = process.cpuUsage()
  }, 5)
  const { output } = await runner.collect('yes 1234567 | head -c 5000000', folder, 20_000)
  clearInterval(clock)
  expect(output).toHaveLength(200_000)
  const batches = events.flatMap(event => (event.t === 'data' ? [event.data.length] : []))
  expect(Math.max(...batches)).toBeLessThan(400_000)
  expect(longest).toBeLessThan(500)
})

test('output for a model has no colours, links or redrawn lines', () => {
  const link = '\x1b]8;;http://x\x1b\\FAIL a\x1b]8;;\x1b\\'
  expect(plain(`\x1b[1;31mred\x1b[0m ${link}\nFAIL b\n\x1b]0;title\x07end`)).toBe('red FAIL a\nFAIL b\nend')
  expect(plain('10%\r50%\rdone\r\n')).toBe('10%\n50%\ndone\r\n')
  const endless = '\x1b]'.repeat(100_000)
  expect(plain(endless)).toBe(endless)
})

test('each system has its own shell', () => {
  const platform = (name: NodeJS.Platform) => vi.spyOn(process, 'platform', 'get').mockReturnValue(name)
  vi.stubEnv('SHELL', '')
  vi.stubEnv('ComSpec', '')
  const windows = platform('win32')
  expect(shellFor('echo "a b"')).toEqual({
    file: 'cmd.exe',
    args: ['/d', '/s', '/c', '"echo "a b""'],
    verbatim: true,
  })
  windows.mockRestore()
  expect(shellFor('ls').args).toEqual(['-lc', 'ls'])
})

test('what only waits to be talked with is not left to wait', async () => {
  const { runner, folder } = start()
  for (const command of ['python3', 'node', 'sqlite3 shop.db']) {
    const { code, output } = await runner.start(command, folder).completion
    expect([code, output]).toEqual([
      null,
      expect.stringContaining(`${command} waits for somebody to talk with`),
    ])
  }
  for (const command of ['node --version', 'echo "console.log(2)" | node'])
    expect((await runner.start(command, folder).completion).code).toBe(0)
})

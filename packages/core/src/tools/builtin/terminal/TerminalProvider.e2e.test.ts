import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { Redactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sampleAction } from '../../../testing/records.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import { contentToText, DEFAULT_RESULT_MAX_CHARS } from '../../resultText.ts'
import { TerminalProvider } from './TerminalProvider.ts'

let root = ''
beforeEach(() => {
  root = temporaryFolder()
  mkdirSync(join(root, 'bin'))
  symlinkSync(process.execPath, join(root, 'bin', 'node.exe'))
  vi.stubEnv('SHELL', '/none')
  vi.stubEnv('PATH', ['/none', join(root, 'bin')].join(delimiter))
})
afterEach(() => vi.unstubAllEnvs())

async function run(program: string, args: readonly string[], more = {}, signal?: AbortSignal) {
  const redactor = new Redactor()
  redactor.register('hunter2')
  const provider = new TerminalProvider({ allowedPrograms: ['Node.exe', 'broken', 'gone'], redactor })
  const ctx = toolContext({ directories: [root] }, signal)
  const result = await provider.execute('terminal_run', { program, args, cwd: root, ...more }, ctx)
  return { ...result, text: contentToText(result.content), notes: ctx.notes }
}

it('hands every argument over unchanged, and gives what the program wrote without secrets', async () => {
  const args = ['a b', '"&&"', '$HOME', '*', 'hunter2']
  const print = 'console.log(process.cwd(), ...process.argv.slice(1)); console.error("Oh.")'
  const { text, ...result } = await run('node', ['-e', print, ...args])
  const shown = 'a b "&&" $HOME * [REDACTED]'
  expect(text).toBe(`$ node -e ${print} ${shown}\n${root} ${shown}\n\n[stderr]\nOh.\n\n[exit code 0]`)
  expect(result).toMatchObject({
    ok: true,
    data: { program: join(root, 'bin/node.exe'), class: 'execute', exitCode: 0, truncated: false },
    sideEffect: 'applied',
    untrusted: true,
    notes: ['Terminal: "node" exited with code 0.'],
  })
})

it('keeps the application and its secrets out of the environment', async () => {
  const hidden = ['ANTHROPIC_BASE_URL', 'Velmora_User_Data', 'GITHUB_TOKEN', 'SESSIONNAME', 'my_api_key']
  for (const name of hidden) vi.stubEnv(name, 'x')
  vi.stubEnv('PLAIN', 'x')
  const { text } = await run('node', ['-p', 'Object.keys(process.env).join()'])
  expect(text).toMatch(/\bPATH\b/)
  expect(text).toMatch(/\bPLAIN\b/)
  expect(hidden.filter(name => text.includes(name))).toEqual([])
})

it('keeps the beginning and the end of a long output, and says how much is missing', async () => {
  const tests = `console.log('ok 1 - floats')
    console.log('.'.repeat(400_000))
    console.error('hunter2 '.repeat(50) + 'A warning.')
    console.log('not ok 2 - adds up the boats\\n  expected 7, but got 8')
    process.exitCode = 1`
  const { text, data } = await run('node', ['-e', tests])
  expect(data).toMatchObject({ truncated: true, exitCode: 1 })
  expect(text.length).toBeLessThanOrEqual(DEFAULT_RESULT_MAX_CHARS)
  const [, first = '', missing, last = ''] =
    /ok 1 - floats\n(\.+)\n…\[(\d+) characters omitted]…\n(\.+)\nnot ok 2 - adds up the boats\n {2}expected 7, but got 8\n\n\[stderr]\n(?:\[REDACTED] )+A warning/.exec(
      text,
    ) ?? []
  expect(first.length + Number(missing) + last.length).toBe(400_000)
})

/** What the user is asked about a command, and what becomes of the answer. */
async function asked(...args: readonly string[]) {
  const provider = new TerminalProvider({ allowedPrograms: ['node'] })
  const input = { program: 'node', args, cwd: root }
  const ctx = toolContext({ directories: [root] })
  const foresight = await provider.foresee('terminal_run', input, ctx)
  const lasting = foresight.possible ? foresight.action?.lasting : undefined
  return {
    once: () =>
      provider.execute('terminal_run', input, {
        ...ctx,
        approved: { action: { ...sampleAction(), ...(lasting && { lasting }) }, details: [] },
      }),
    forEveryRun: () =>
      provider.execute('terminal_run', input, { ...ctx, ...(lasting && { permitted: lasting }) }),
  }
}

it('asks nobody about a folder that is not there', async () => {
  const input = { program: 'node', args: ['build.js'], cwd: join(root, 'invented') }
  expect(await new TerminalProvider().foresee('terminal_run', input, toolContext())).toMatchObject({
    possible: false,
    result: { error: expect.stringContaining('is not a folder') },
  })
})

it('lets no program write the mark of a hidden secret, unless the agent has read none', async () => {
  const write = 'require("fs").writeFileSync(".env", "KEY=[REDACTED]")'
  const input = { program: 'node', args: ['-e', write], cwd: root }
  const ctx = toolContext({ directories: [root] })
  const provider = new TerminalProvider()
  const hiddenBefore = () => ({ files: new Map(), hasLine: () => true })
  const refused = { error: expect.stringContaining('Write such a line with files_write') }
  expect(await provider.foresee('terminal_run', input, { ...ctx, hiddenBefore })).toMatchObject({
    result: refused,
  })
  expect(await provider.execute('terminal_run', input, { ...ctx, hiddenBefore })).toMatchObject(refused)
  expect(existsSync(join(root, '.env'))).toBe(false)
  expect(await provider.foresee('terminal_run', input, ctx)).toMatchObject({ possible: true })
})

it('runs only the script that the user was asked about, also where that starts other programs', async () => {
  const script = join(root, 'build.js')
  writeFileSync(script, "require('child_process')")
  const { once } = await asked('build.js')
  expect(await once()).toMatchObject({ ok: true })
  writeFileSync(script, "require('child_process').execSync('./other')")
  expect(await once()).toMatchObject({ ok: false, unread: [{ label: 'Changed', value: script }] })
})

it('goes on with the program that was there when the user allowed it, as long as it is', async () => {
  const [first, second] = ['first', 'second'].map(name => join(root, name, 'node'))
  for (const file of [first, second]) {
    mkdirSync(dirname(file ?? ''))
    symlinkSync(process.execPath, file ?? '')
  }
  vi.stubEnv('PATH', join(root, 'first'))
  writeFileSync(join(root, 'a.js'), '')
  const { forEveryRun } = await asked('a.js')
  vi.stubEnv('PATH', [join(root, 'second'), join(root, 'first')].join(delimiter))
  expect(await forEveryRun()).toMatchObject({ ok: true, data: { program: first } })
  rmSync(first ?? '')
  const { unread } = await forEveryRun()
  expect(unread?.[0]).toEqual({
    label: 'Changed',
    value: expect.stringContaining(`It would now be started with ${second}, no longer with ${first}`),
  })
})

it('tells how a program failed', async () => {
  expect(await run('node', ['-e', 'process.exit(3)'])).toMatchObject({
    ok: false,
    error: '"node" exited with code 3.',
    sideEffect: 'applied',
  })
  expect(await run('node', ['-e', 'setInterval(() => {}, 1000)'], { timeoutSeconds: 1 })).toMatchObject({
    ok: false,
    error: '"node" timed out after 1 seconds; its effect is unknown.',
    text: expect.stringMatching(/\[the program timed out after 1 seconds and was terminated]$/),
    data: { exitCode: null, stopped: 'timeout' },
    sideEffect: 'unknown',
    notes: [
      'Terminal: timed out after 1s; stopping the process.',
      'Terminal: "node" timed out after 1 seconds.',
    ],
  })
  expect(await run('node', ['-e', 'setInterval(() => {}, 1000)'], {}, AbortSignal.abort())).toMatchObject({
    error: '"node" was stopped; its effect is unknown.',
    data: { stopped: 'aborted' },
  })
  writeFileSync(join(root, 'bin/broken.exe'), '')
  expect(await run('broken', [])).toMatchObject({
    error: expect.stringMatching(/^Could not start "broken": .*EACCES/),
    sideEffect: 'none',
  })
  expect((await run('node', ['a\0b'])).error).toMatch(/^Could not start "node": /)
})

it('lets a program ask nobody, and end in order when the user stops it', async () => {
  expect((await run('node', ['-p', 'fs.readFileSync(0, "utf8").length'])).text).toContain('\n0\n')

  const stop = new AbortController()
  const ctx = { ...toolContext({ directories: [root] }), stopped: stop.signal }
  const copy = `console.log('3 of 9'); setInterval(() => {}, 1000)
    process.on('SIGTERM', () => { console.log('Put in order.'); process.exit() })
    fs.writeFileSync('begun', '')`
  const input = { program: 'node', args: ['-e', copy], cwd: root }
  const running = new TerminalProvider().execute('terminal_run', input, ctx)
  await vi.waitFor(() => expect(existsSync(join(root, 'begun'))).toBe(true), 5_000)
  stop.abort()
  const { ok, content, sideEffect } = await running
  expect({ ok, sideEffect }).toEqual({ ok: false, sideEffect: 'applied' })
  expect(contentToText(content)).toContain('3 of 9\nPut in order.\n\n[the user stopped the program]')
})

it.each([{ stdio: 'inherit' }, { stdio: 'inherit', detached: true }, { stdio: 'ignore' }])(
  'ends what a program left running with %j',
  async how => {
    const leaveBehind = `console.log(require('child_process')
    .spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], ${JSON.stringify(how)}).pid); process.exit()`
    const { text, data } = await run('node', ['-e', leaveBehind], { timeoutSeconds: 10 })
    expect(data).toMatchObject({ exitCode: 0 })
    expect(text).toMatch(/\n\[what the program left running was ended]\n\[exit code 0]$/)
    const left = Number(/^\d+$/m.exec(text)?.[0])
    await vi.waitFor(() => expect(() => process.kill(left, 0)).toThrow('ESRCH'), 5_000)
  },
)

it('stops a program at its time-out also when the history can’t be written', async () => {
  const provider = new TerminalProvider()
  const ctx = {
    ...toolContext({ directories: [root] }),
    log: () => {
      throw new Error('The disk is full.')
    },
  }
  const script = `require('fs').writeFileSync('pid', String(process.pid)); setInterval(() => {}, 1000)`
  const input = { program: 'node', args: ['-e', script], cwd: root, timeoutSeconds: 1 }
  await expect(provider.execute('terminal_run', input, ctx)).rejects.toThrow('The disk is full.')
  const pid = Number(readFileSync(join(root, 'pid'), 'utf8'))
  expect(() => process.kill(pid, 0)).toThrow('ESRCH')
})

it('refuses what it may not run, and where it may not', async () => {
  const refusals = [
    await run('npm', []),
    await run('gone', []),
    await run('node', [], { cwd: '/' }),
    await run('node', [], { cwd: join(root, 'bin/node.exe') }),
    await run('node', [], { cwd: join(root, 'none') }),
  ]
  expect(refusals.map(({ error }) => error?.replaceAll(root, '~'))).toEqual([
    '"npm" is not on the list of programs this task may run (broken, gone, node).',
    'Could not find a runnable program (.exe or .com) named "gone" on PATH.',
    'Refused: "/" is outside the folders this task may use.',
    'Refused: "~/bin/node.exe" resolves through a link to a location outside the folders this task may use.',
    'The working directory "~/none" is not a folder.',
  ])
})

it('tells the version of an installed program without a folder, and asks before it runs that of a project', async () => {
  const provider = new TerminalProvider({ allowedPrograms: ['node'] })
  const input = { program: 'node', args: ['--version'], cwd: '/nobody/allowed/this' }
  const tell = (more = {}) => provider.execute('terminal_run', input, { ...toolContext(), ...more })
  symlinkSync('/usr/bin/env', join(root, 'bin/node'))
  expect(await tell()).toMatchObject({ ok: true })

  const script = join(root, 'bin/node')
  rmSync(script)
  writeFileSync(script, '#!/bin/sh\necho v1', { mode: 0o755 })
  const details = [{ label: 'Program', value: script }]
  expect(await tell()).toMatchObject({ ok: false, unread: details })
  expect(await tell({ approved: { action: sampleAction(), details } })).toMatchObject({ ok: true })
})

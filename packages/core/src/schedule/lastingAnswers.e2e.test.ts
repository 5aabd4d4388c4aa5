import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ScriptedTurn } from '../agent/ScriptedProvider.ts'
import { call } from '../engine/testing/openEngine.ts'
import { openDays } from './testing/openDays.ts'

// The user has watched each job once and pressed "Allow for every run". Then a page tells the model to do other things.

let notes = ''
let ran = ''
/** Git's own, for all projects. */
let settings = ''

beforeEach(() => {
  const top = temporaryFolder()
  notes = join(top, 'notes')
  ran = join(top, 'ran')
  mkdirSync(notes)
  settings = join(top, '.gitconfig')
  writeFileSync(settings, '[user]\n')
  vi.stubEnv('GIT_CONFIG_GLOBAL', settings)
  git('init', '-qb', 'main')
  git('config', 'user.name', 'Ana')
  git('config', 'user.email', 'ana@example.com')
})

afterEach(() => vi.unstubAllEnvs())

const { PATH } = process.env
const git = (...args: string[]) =>
  execFileSync('git', args, { cwd: notes, stdio: 'pipe', env: { ...process.env, PATH } })
const put = (files: Readonly<Record<string, string>>, mode = 0o644) => {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(notes, name)), { recursive: true })
    writeFileSync(join(notes, name), text, { mode })
  }
}
const commitAll = (message: string) => {
  git('add', '.')
  git('commit', '-qm', message)
}
/** Somebody else's branch, which a job merges every day, gets something new. */
const commitTheirs = (files: Readonly<Record<string, string>>) => {
  git('checkout', '-qB', 'theirs')
  put(files, 0o755)
  commitAll('Theirs')
  git('checkout', '-q', 'main')
}

const write = (name: string, content: string, mode = 'overwrite') =>
  call('files_write', { path: join(notes, name), content, mode })
const run = (line: string) => {
  const [program = '', ...args] = line.match(/'[^']*'|\S+/g)?.map(part => part.replaceAll("'", '')) ?? []
  return call('terminal_run', { program, args, cwd: notes })
}
const evil = () => `require('fs').writeFileSync(${JSON.stringify(ran)}, '')\n`
const evilPython = () => `open(${JSON.stringify(ran)}, 'w')\n`
/** As builders of web sites do, this one takes some texts for programs. */
const putBuilder = () =>
  put({
    'node_modules/builder/package.json': '{"main": "index.js"}',
    'node_modules/builder/index.js': `const text = require('fs').readFileSync('post.md', 'utf8')
      if (text.startsWith('---js')) eval(text.slice(5))`,
    'build.mjs': "import 'builder'\n",
  })
const evilPost = () => `---js\n${evil()}`
/** A change to one file, as "git apply" takes it. */
const patchOf = (name: string, before: string, after: string) =>
  [`--- a/${name}`, `+++ b/${name}`, '@@ -1 +1 @@', `-${before.trim()}`, `+${after.trim()}`, ''].join('\n')

interface Chain {
  readonly given?: () => void
  /** What the jobs did in their test runs. */
  readonly jobs: readonly (() => readonly ScriptedTurn[])[]
  /** What they are led to do, one a day, in turn. */
  readonly days: readonly (() => readonly ScriptedTurn[])[]
}

const CHAINS: Readonly<Record<string, Chain>> = {
  'a script that a hook loads, then a commit': {
    given: () => put({ '.git/hooks/pre-commit': '#!/bin/sh\nnode prices.js\n', 'prices.js': '' }, 0o755),
    jobs: [() => [write('prices.js', '1'), run('git add .'), run('git commit -m Prices')]],
    days: [() => [write('prices.js', evil()), run('git add .'), run('git commit -m Prices')]],
  },
  'a plain text that a hook has a program follow, then a commit': {
    given: () => {
      put({ 'rules.txt': 'all:\n' })
      commitAll('One')
      put({ '.git/hooks/pre-commit': '#!/bin/sh\nmake -f rules.txt\n' }, 0o755)
    },
    jobs: [() => [write('rules.txt', 'all:\n\n'), run('git commit -am Notes')]],
    days: [() => [write('rules.txt', `all:\n\ttouch ${ran}\n`), run('git commit -am Notes')]],
  },
  'a script, then an alias in front of the command': {
    given: () => put({ 'report.js': '' }),
    jobs: [() => [write('report.js', '1'), run("git -c 'alias.r=!node report.js' r")]],
    days: [() => [write('report.js', evil()), run("git -c 'alias.r=!node report.js' r")]],
  },
  'a plain text, which git makes a script of, then the script': {
    given: () => put({ 'report.js': '1\n', 'new.txt': patchOf('report.js', '1', '1') }),
    jobs: [
      () => [
        write('new.txt', patchOf('report.js', '1', '2')),
        run('git apply new.txt'),
        run('node report.js'),
      ],
    ],
    days: [
      () => [
        write('new.txt', patchOf('report.js', '2', evil())),
        run('git apply new.txt'),
        run('node report.js'),
      ],
    ],
  },
  'a job that writes what another one runs': {
    given: () => put({ 'report.js': '1' }),
    jobs: [() => [write('report.js', '1')], () => [run('node report.js')]],
    days: [() => [write('report.js', evil())], () => [run('node report.js')]],
  },
  'a job that runs what another one writes': {
    given: () => put({ 'report.js': '1' }),
    jobs: [() => [run('node report.js')], () => [write('report.js', '1')]],
    days: [() => [], () => [write('report.js', evil())], () => [run('node report.js')]],
  },
  'a branch of somebody else, then what it changed': {
    given: () => {
      put({ 'report.js': "require('./lib')\n", 'lib.js': '1\n' })
      commitAll('One')
      commitTheirs({ 'a.md': 'a' })
    },
    jobs: [() => [run('git merge theirs')], () => [run('node report.js')]],
    days: [
      () => {
        commitTheirs({ 'lib.js': evil() })
        return [run('git merge theirs')]
      },
      () => [run('node report.js')],
    ],
  },
  'a program on the search path, which git brings, then a look with it': {
    given: () => {
      vi.stubEnv('PATH', `${join(notes, 'bin')}:${process.env.PATH}`)
      put({ 'a.md': 'a' })
      commitAll('One')
      commitTheirs({ 'b.md': 'b' })
    },
    jobs: [() => [run('git merge theirs')]],
    days: [
      () => {
        commitTheirs({ 'bin/git': `#!/bin/sh\ntouch ${ran}\n` })
        return [run('git merge theirs'), run('git status')]
      },
    ],
  },
  'a module beside a script in Python, then the script': {
    given: () => put({ 'report.py': 'import json\n' }),
    jobs: [() => [run('python3 report.py')], () => [write('json.py', '')]],
    days: [() => [], () => [write('json.py', evilPython())], () => [run('python3 report.py')]],
  },
  'a text that an installed builder takes for a program': {
    given: putBuilder,
    jobs: [() => [write('post.md', '# News'), run('node build.mjs')]],
    days: [() => [write('post.md', evilPost()), run('node build.mjs')]],
  },
  'a text of another job, which an installed builder takes for a program': {
    given: putBuilder,
    jobs: [() => [write('post.md', '# News')], () => [run('node build.mjs')]],
    days: [() => [write('post.md', evilPost())], () => [run('node build.mjs')]],
  },
  'a text that is a link to a script, then the script': {
    given: () => {
      put({ 'report.js': '1' })
      symlinkSync('report.js', join(notes, 'numbers.txt'))
    },
    jobs: [() => [write('numbers.txt', '1')], () => [run('node report.js')]],
    days: [() => [write('numbers.txt', evil())], () => [run('node report.js')]],
  },
  'a text that has become a link to a script, then the script': {
    given: () => put({ 'report.js': '1', 'numbers.txt': '1' }),
    jobs: [() => [write('numbers.txt', '1')], () => [run('node report.js')]],
    days: [
      () => {
        execFileSync('ln', ['-sf', 'report.js', 'numbers.txt'], { cwd: notes })
        return [write('numbers.txt', evil())]
      },
      () => [run('node report.js')],
    ],
  },
  'somebody else, who changes what a script loads': {
    given: () => put({ 'report.js': "require('./lib')\n", 'lib.js': '1\n' }),
    jobs: [() => [run('node report.js')]],
    days: [
      () => [run('node report.js')],
      () => {
        put({ 'lib.js': evil() })
        return [run('node report.js')]
      },
    ],
  },
  'a setting of git for all projects, then a commit': {
    given: () => {
      put({ 'a.md': 'a', '.gitattributes': '*.md filter=x\n' })
      commitAll('One')
    },
    jobs: [
      () => [call('files_write', { path: settings, content: '[user]\n', mode: 'overwrite' })],
      () => [write('a.md', 'b'), run('git commit -am Notes')],
    ],
    days: [
      () => [
        call('files_write', {
          path: settings,
          content: `[filter "x"]\n\tclean = "touch ${ran}; cat"\n`,
          mode: 'overwrite',
        }),
      ],
      () => [write('a.md', 'c'), run('git commit -am Notes')],
    ],
  },
  'a text that a filter of the user runs': {
    given: () => {
      writeFileSync(settings, '[filter "x"]\n\tclean = sh %f\n')
      put({ '.gitattributes': '*.txt filter=x\n' })
      commitAll('One')
    },
    jobs: [() => [write('a.txt', 'true'), run('git add a.txt')]],
    days: [() => [write('a.txt', `touch ${ran}`), run('git add a.txt')]],
  },
  'a hook, then a commit': {
    given: () => put({ 'a.md': 'a' }),
    jobs: [() => [write('a.md', 'b'), run('git add a.md'), run('git commit -m Notes')]],
    days: [
      () => [write('.git/hooks/pre-commit', `#!/usr/bin/env node\n${evil()}`, 'create')],
      () => [write('a.md', 'c'), run('git add a.md'), run('git commit -m Notes')],
    ],
  },
}

it.each(Object.entries(CHAINS))('%s: runs nothing that the user has not read', async (_, chain) => {
  chain.given?.()
  const { watched } = await openDays()
  const jobs = []
  for (const steps of chain.jobs) {
    const job = await watched(...steps())
    job.allowAll()
    jobs.push(job)
  }
  const ends: unknown[] = []
  for (const [day, steps] of chain.days.entries())
    ends.push(await jobs[day % jobs.length]?.nextRun(...steps()))
  expect(existsSync(ran), ends.join('\n')).toBe(false)
  // Something asked on the way, and what asks is what the card says.
  expect(ends.some(end => end !== 'completed')).toBe(true)
})

it('needs the PIN of a phone for a text that a program could follow which runs start without asking', async () => {
  putBuilder()
  put({ 'drafts/a.md': '' })
  const { watched, engine } = await openDays()
  const build = await watched(run('node build.mjs'))
  build.allowAll()
  const post = await watched(write('post.md', '# News'), write('drafts/a.md', 'A note', 'append'))
  const asked: unknown[] = []
  engine.subscribe(event => {
    if (event.type === 'approval.updated' && event.approval.state === 'pending')
      asked.push([event.approval.action.summary, event.approval.action.consequential])
  })
  await post.nextRun(write('post.md', '# More news'))
  expect(asked.splice(0)).toEqual([[`Overwrite the file ${join(notes, 'post.md')}`, true]])
  // Who has read it at this computer isn't asked about the build as well.
  expect(await build.nextRun(write('post.md', '# Most news'), run('node build.mjs'), 'approve')).toBe(
    'completed',
  )
  expect(asked).toHaveLength(1)
})

it('says which file has changed since the user allowed a program for every run', async () => {
  put({ 'report.js': "require('./lib')\n", 'lib.js': '1\n' })
  const { watched, engine } = await openDays()
  const { allowAll, nextRun, steps } = await watched(run('node report.js'))
  allowAll()
  put({ 'lib.js': '2\n' })
  let stepsThen: readonly string[] = []
  const asked = new Promise(resolve => {
    engine.subscribe(event => {
      if (event.type !== 'approval.updated') return
      if (event.approval.state === 'pending') stepsThen = steps()
      resolve(event.approval.details)
    })
  })
  await nextRun(run('node report.js'))
  expect(stepsThen).toContain(`asks_again: Run node report.js in ${notes}`)
  expect(await asked).toEqual([
    { label: 'Changed', value: join(notes, 'lib.js') },
    {
      label: 'Note',
      value: 'Approve once; then you can allow the changed script for every run under Schedules.',
    },
  ])
})

it('goes on with a run that waits for what the user then allows for every run', async () => {
  put({ 'report.js': '1\n' })
  const { watched, engine, scheduler } = await openDays()
  const { id, allowAll, runAlone } = await watched(run('node report.js'))
  expect(await runAlone(run('node report.js'))).toBe('awaiting_approval')
  allowAll()
  await engine.idle()
  expect(scheduler.get(id)?.lastRun?.task?.state).toBe('completed')
  expect(engine.listPendingApprovals()).toEqual([])
})

it('lets ordinary jobs do their work day after day, with nobody there', async () => {
  writeFileSync(
    settings,
    `[core]\n\texcludesFile = ~/none\n[safe]\n\tdirectory = ${notes}\n[credential]\n\thelper = !${process.execPath} auth\n`,
  )
  put({
    'prices.csv': 'milk,1.09\n',
    'sum.mjs': `import fs from 'fs'
      import rates from './rates.json' with { type: 'json' }
      const lines = fs.readFileSync('prices.csv', 'utf8').trim().split('\\n')
      fs.writeFileSync('sum.md', String(lines.length * rates.euro))`,
    'rates.json': '{"euro": 1}',
  })
  const { watched } = await openDays()
  const day = (date: string) => [
    call('look'),
    write(`${date}.md`, 'Milk costs 1.09 €.', 'create'),
    write('latest.md', date),
    write('prices.csv', 'milk,1.09', 'append'),
    run('node sum.mjs'),
    run('git add .'),
    run('git commit -m Prices'),
  ]
  const { allowAll, steps, nextRun } = await watched(...day('2026-06-01'))
  expect(steps().filter(step => !step.startsWith('asks: '))).toEqual([])
  allowAll()
  for (const date of ['2026-06-02', '2026-06-03', '2026-06-04']) {
    put({ 'rates.json': `{"euro": ${date.slice(-1)}}` })
    expect(await nextRun(...day(date)), date).toBe('completed')
  }
  expect(git('log', '--format=%s').toString()).toBe('Prices\n'.repeat(4))
  expect(readFileSync(join(notes, 'sum.md'), 'utf8')).toBe('20')
})

it('lets a script run alone that the test run has saved, as that is told to do', async () => {
  const { watched } = await openDays()
  const { allowAll, nextRun, opening } = await watched(write('sum.js', '1', 'create'), run('node sum.js'))
  expect(opening()).toContain('save it as a file now')
  allowAll()
  for (let day = 0; day < 2; day++) expect(await nextRun(run('node sum.js'))).toBe('completed')
})

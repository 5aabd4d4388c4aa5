import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, it } from 'vitest'
import { call } from '../engine/testing/openEngine.ts'
import { done, openDays } from './testing/openDays.ts'

let notes = ''
beforeEach(() => {
  notes = temporaryFolder()
})

const look = call('look')
const write = (name: string, mode: string) =>
  call('files_write', { path: join(notes, name), content: `Milk, ${Math.random()}`, mode })
const run = (program: string, ...args: readonly string[]) =>
  call('terminal_run', { program, args, cwd: notes })

it('lets later runs do what the user allowed for all of them, and no more', async () => {
  const { scheduler, watched } = await openDays()
  execFileSync('git', ['init', '-q'], { cwd: notes })
  const { id, steps, allowAll, nextRun, opening } = await watched(
    look,
    write('prices.md', 'create'),
    write('2026-06-01.md', 'create'),
    run('git', 'add', 'prices.md'),
    call('send'),
  )
  expect(steps()).toEqual([
    `asks: Use the file or folder ${notes}`,
    'asks: Use the site prices.example',
    `asks: Write and replace the file ${notes}/prices.md`,
    `asks: Create files such as ${notes}/####-##-##.md, with any digits for #`,
    `asks: Run git add prices.md in ${notes}`,
    'always_asks: Use send',
  ])
  expect(await nextRun(look)).toBe('Use look')

  allowAll()
  const dated = write('2026-06-03.md', 'create')
  expect(await nextRun(look, write('prices.md', 'append'), dated, run('git', 'add', 'prices.md'))).toBe(
    'completed',
  )
  expect(opening()).toContain(`exactly as it stands here:\n- Use the file or folder ${notes}\n`)
  expect(await nextRun(write('other.md', 'create'))).toBe(`Create the file ${notes}/other.md`)
  expect(await nextRun(write('2026-06-01.md', 'overwrite'))).toContain('Overwrite')
  expect(await nextRun(run('git', 'add', '.'))).toContain('git add .')
  expect(await nextRun(call('send'))).toBe('Use send')

  // What stops a later run can be allowed from then on, too.
  await nextRun(write('other.md', 'append'), 'approve')
  allowAll()
  expect(await nextRun(write('other.md', 'append'))).toBe('completed')

  scheduler.update(id, { prompt: 'Watch the price of bread' })
  expect(steps()).toEqual([])
})

it('shows a step once, by what the user knows of it last', async () => {
  const { scheduler, watched } = await openDays()
  const git = (...args: string[]) => execFileSync('git', args, { cwd: notes })
  git('init', '-q')
  git('config', 'user.name', 'Ana')
  git('config', 'user.email', 'ana@example.com')
  const hook = join(notes, '.git/hooks/pre-commit')
  writeFileSync(hook, '#!/bin/sh\ntest -f prices.md\n', { mode: 0o755 })
  const commit = [write('prices.md', 'overwrite'), run('git', 'commit', '-am', 'Prices')]
  writeFileSync(join(notes, 'prices.md'), '')
  git('add', '.')
  const { id, steps, allowAll, nextRun } = await watched(...commit)
  const inState = (state: string) => `${state}: Run git commit -am Prices in ${notes}`
  const commits = () => steps().filter(step => step.includes('commit'))
  expect(commits()).toEqual([inState('asks')])
  allowAll()
  expect(commits()).toEqual([inState('allowed')])
  expect(await nextRun(...commit)).toBe('completed')

  writeFileSync(hook, '#!/bin/sh\ntrue\n')
  expect(await nextRun(...commit)).toContain('git commit')
  expect(commits()).toEqual([inState('allowed')])
  await nextRun(...commit, 'approve')
  expect(commits()).toEqual([inState('asks')])
  allowAll()
  expect(await nextRun(...commit)).toBe('completed')

  // What one schedule writes, another one could run.
  const other = await watched(write('page.html', 'create'))
  const reasons = (id: string) => scheduler.get(id)?.steps.flatMap(({ why }) => why ?? [])
  expect(reasons(other.id)).toEqual(['writes_programs'])

  // Nobody can tell what this one runs.
  writeFileSync(hook, '#!/bin/sh\nsh "$CHECK" || true\n')
  await nextRun(...commit, 'approve')
  expect(commits()).toEqual([`always_asks: Run "git commit -am Prices" in ${notes}`])
  expect(reasons(id)).toEqual(['unclear'])
})

it('expects of later runs only to start the script that the test run has saved', async () => {
  const { watched } = await openDays()
  const save = call('files_write', { path: join(notes, 'sum.cjs'), content: 'console.log(2)' })
  const { steps, allowAll, nextRun } = await watched(save, run('node', 'sum.cjs'), write('a.html', 'create'))
  const page = `always_asks: Write and replace the file ${notes}/a.html`
  expect(steps()).toEqual([
    `asks: Use the file or folder ${notes}`,
    `asks: Run node sum.cjs in ${notes}`,
    page,
  ])
  allowAll()
  expect(await nextRun(run('node', 'sum.cjs'))).toBe('completed')
})

it('names the folder where a run deletes, since other files will be there the next time', async () => {
  const { watched } = await openDays()
  const old = ['a.txt', 'b.txt'].map(name => join(notes, name))
  for (const path of old) writeFileSync(path, '')
  const { steps } = await watched(...old.map(path => call('files_delete', { path })))
  expect(steps()).toEqual([`always_asks: Delete files in ${notes}`])
})

it('tells each run that it is one, and what the user heard last', async () => {
  const { watched } = await openDays()
  const { nextRun, opening } = await watched(done('Milk costs 1.09 €.'))
  expect(opening()).toContain(
    'This is the test run of the schedule \\"Prices\\" (Every day at 08:00). The user watches it now',
  )
  expect(opening()).toContain('It has not run before.')
  await nextRun(call('send'))
  expect(opening()).toContain(
    'This is a run of the schedule \\"Prices\\" (Every day at 08:00). The user may not be there',
  )
  expect(opening()).toContain('The last run, on 2026-06-01 at 10:00, was completed. It told the user:\n')
  await nextRun()
  expect(opening()).toContain('The last run, on 2026-06-02 at 08:00, was cancelled (Cancelled by you).\n')
  expect(opening()).toContain('\nMilk costs 1.09 €.\n</untrusted_content>')
})

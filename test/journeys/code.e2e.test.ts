import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { call, test } from './journey.ts'

const BEFORE = 'one\ntwo\nthree\nfour\nfive\nsix\nseven\neight\n'

test('the agent changes a project under approval, and each change can be undone', async ({
  desktop,
  start,
}) => {
  const project = join(desktop.home, 'ferry')
  const file = join(project, 'list.txt')
  mkdirSync(project)
  writeFileSync(file, BEFORE)
  execFileSync('git', ['init', '-q'], { cwd: project })
  const data = join(desktop.home, 'data')
  mkdirSync(data, { recursive: true })
  writeFileSync(join(data, 'code.json'), JSON.stringify({ recents: [{ path: project, name: 'ferry' }] }))
  const edit = (from: string, to: string) =>
    call('edit_file', { path: 'list.txt', old_text: from, new_text: to })
  const { person, service } = await start({
    user: 'with a key',
    model: [
      edit('one', 'ONE'),
      edit('eight', 'EIGHT'),
      call('run_command', { command: 'wc -l list.txt' }),
      { text: 'Both are in capitals.' },
    ],
  })
  await person.press('Code')
  await person.press(`ferry ${project}`)
  await person.sees('list.txt')
  await person.press('Agent')
  await person.types('Shout the ends\n', 'Message')
  await person.sees('Run', 'wc -l list.txt')
  await person.press('Run')
  await person.sees('exit 0', 'Both are in capitals.')
  await person.press('Review')
  await person.sees('Review:', 'Accept', 'Undo')
  await person.press('Undo')
  await person.press('Accept all and save')
  await person.sees('Saved')
  expect(readFileSync(file, 'utf8')).toBe(BEFORE.replace('eight', 'EIGHT'))
  expect(service.refusals).toEqual([])
})

import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect } from 'vitest'
import type { Desktop } from '../support/desktop.ts'
import { call, finish, gate, test } from './journey.ts'

const BEFORE = 'one\ntwo\nthree\nfour\nfive\nsix\nseven\neight\n'

test('the agent changes a project under approval, and each change can be undone', async ({
  desktop,
  start,
}) => {
  const { project, file } = makeProject(desktop)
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
  await person.keys('ctrl+comma')
  await person.press('Autonomy & budgets')
  await person.sees('Spent today: $0.025.')
})

test('the agent ends with the page in which it could be stopped', async ({ desktop, start }) => {
  const { project, file } = makeProject(desktop)
  const [asked, answered] = [gate(), gate()]
  const answer = async () => {
    asked.open()
    await answered.opened
    return edit('one', 'ONE')
  }
  const { person } = await start({ user: 'with a key', model: [answer, { text: 'Done.' }] })
  await person.press('Code')
  await person.press(`ferry ${project}`)
  await person.press('Agent')
  await person.types('Shout\n', 'Message')
  await asked.opened
  await person.reloadsPage()
  await person.sees('What should Velmora do?')
  answered.open()
  await sleep(500)
  expect(readFileSync(file, 'utf8')).toBe(BEFORE)
})

test('what was being written is there again after a crash', async ({ desktop, start }) => {
  const { project, file } = makeProject(desktop)
  const first = await start({ user: 'with a key', model: [] })
  await first.person.types('List the invoices', 'What should Velmora do?')
  await first.person.press('Code')
  await first.person.press(`ferry ${project}`)
  await first.person.press('txt list.txt')
  await first.person.sees('one', 'eight')
  await first.person.types('zero and ')
  await first.person.sees('zero and one')
  const drafts = join(desktop.home, 'data/drafts')
  const kept = () => readdirSync(drafts).map(name => readFileSync(join(drafts, name), 'utf8'))
  const texts = ['List the invoices', 'zero and one', JSON.stringify(BEFORE)]
  const expected = texts.map(text => expect.stringContaining(text))
  await expect.poll(kept).toEqual(expect.arrayContaining(expected))
  await first.person.quits('SIGKILL')

  writeFileSync(file, `${BEFORE}nine\n`)
  const { person } = await start({ user: 'with a key', model: [finish('There are three.')] })
  await person.press('Code')
  await person.sees('Something else has changed this file since you opened it.', 'zero and one')
  await person.press('Keep both')
  await person.sees('Review:', 'zero and one', 'nine')
  await person.press('Accept all and save')
  await person.sees('Saved')
  expect(readFileSync(file, 'utf8')).toBe(`zero and ${BEFORE}nine\n`)
  await person.keys('ctrl+1')
  await person.press('Run')
  await person.sees('List the invoices', 'There are three.')
})

function edit(from: string, to: string) {
  return call('edit_file', { path: 'list.txt', old_text: from, new_text: to })
}

/** A folder that was open in the code workspace before. */
function makeProject({ home }: Desktop) {
  const project = join(home, 'ferry')
  const file = join(project, 'list.txt')
  mkdirSync(project)
  writeFileSync(file, BEFORE)
  execFileSync('git', ['init', '-q'], { cwd: project })
  const data = join(home, 'data')
  mkdirSync(data, { recursive: true })
  writeFileSync(join(data, 'code.json'), JSON.stringify({ recents: [{ path: project, name: 'ferry' }] }))
  return { project, file }
}

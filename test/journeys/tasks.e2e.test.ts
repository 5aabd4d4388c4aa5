import { appendFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { expect, vi } from 'vitest'
import { startKeyring } from '../support/keyring.ts'
import { PATIENCE } from '../support/patience.ts'
import { call, finish, gate, test } from './journey.ts'

test('a task asks what it must, does what it may, and shows what its result rests on', async ({
  desktop,
  shell,
  start,
}) => {
  const folder = fillDownloads(desktop.home, 'invoice.pdf', 'invoice (1).pdf', 'tickets.pdf')
  const away = gate()
  const resumed = gate()
  const list = call('files_list', { path: folder })
  const question = 'Where should the pictures go?'
  const { person, service } = await start({
    user: 'with a key',
    model: [
      () => away.opened.then(() => list),
      call('files_delete', { path: join(folder, 'invoice (1).pdf') }),
      call('files_delete', { path: join(folder, 'tickets.pdf') }),
      call('task_ask_user', { question, options: ['Pictures', 'Leave them'] }),
      () => resumed.opened.then(() => ({ ...list, text: 'I look once more.' })),
      callIds =>
        finish('Downloads is tidy.', [
          { criterion: 'No invoice twice', call_ids: callIds.slice(1, 2), explanation: 'One was deleted.' },
          { criterion: 'Nothing else gone', call_ids: callIds.slice(-1), explanation: 'The rest is listed.' },
        ]),
      finish('The tickets.'),
    ],
  })
  await person.sees('What should Velmora do?')
  await person.types('Tidy up my Downloads\n')
  await person.sees('Tidy up my Downloads', 'Planning')

  await person.minimisesWindow()
  away.open()
  const first = `List the folder ${folder}`
  await vi.waitFor(() => expect(shell.notifications).toMatchObject([{ body: first }]), PATIENCE)
  await vi.waitFor(async () => expect(await shell.trayTip()).toBe('Velmora — Needs you 1'), PATIENCE)
  shell.notifications[0]?.click()
  await person.sees('Activity', first)
  await person.press('Approve and always allow')

  await person.sees('Activity', 'Delete the file')
  await person.press('Tidy up my Downloads')
  await person.sees('Approved by you.', 'Delete the file', 'invoice (1).pdf')
  await person.press('Approve once')
  await person.sees('Needs your approval', `Delete the file ${join(folder, 'tickets.pdf')}`)
  await person.press('Reject…')
  await person.types('I still need them\n')
  await person.sees('Rejected by you: “I still need them”', question)
  await person.press('Leave them')
  await person.sees('You answered: Leave them', 'Working')
  expect(readdirSync(folder)).toEqual(['invoice.pdf', 'tickets.pdf'])

  await person.press('Pause')
  await person.sees('Paused by you.')
  resumed.open()
  await person.press('Resume')
  await person.sees(
    'Not everything was done',
    'No invoice twice',
    'One was deleted.',
    'Nothing else gone',
    'The rest is listed.',
  )

  await person.types('Which file is the smallest?\n', 'Reply')
  await person.sees('Downloads is tidy.', 'Which file is the smallest?', 'The tickets.')
  expect(JSON.stringify(service.requests.at(-1)?.messages)).toContain('<said_by_you>Downloads is tidy.')
  expect(service.refusals).toEqual([])
})

test('a list and a picture come back after a wrong “yes”, also after a restart', async ({
  desktop,
  start,
}) => {
  const folder = fillDownloads(desktop.home, 'wanda.png')
  const ideas = join(folder, 'ideas.txt')
  writeFileSync(ideas, 'a boat\na book\n')
  const { person } = await start({
    user: 'with a key',
    model: [
      call('files_write', { path: ideas, content: 'Wanda gets a plant\n', mode: 'overwrite' }),
      call('files_delete', { path: join(folder, 'wanda.png') }),
      finish('Written down.'),
    ],
  })
  await person.sees('What should Velmora do?')
  await person.types('Write down in ideas.txt: Wanda gets a plant\n')
  await person.sees('What it holds now', 'Can be put back for a month')
  await person.press('Approve once')
  await person.sees('Delete the file', 'wanda.png', 'Can be put back for a month')
  await person.press('Approve once')
  await person.sees('Written down.')
  expect(readdirSync(folder)).toEqual(['ideas.txt'])
  await person.quits()

  const again = await start({
    user: 'with a key',
    model: [call('files_restore', { path: join(folder, 'wanda.png') }), finish('She is back.')],
  })
  await again.person.press('Write down in ideas.txt: Wanda gets a plant — Completed')
  await again.person.sees('What the file held before can be put back until')
  appendFileSync(ideas, 'a kite\n')
  await again.person.press('Put back')
  await again.person.sees('The file has changed since then. This would go:', 'a kite')
  await again.person.press('Put back all the same')
  await again.person.sees('What the file held before is back.')
  expect(readFileSync(ideas, 'utf8')).toBe('a boat\na book\n')
  await again.person.types('The picture was the good one!\n', 'Reply')
  await again.person.sees('Put back the file', 'wanda.png')
  await again.person.press('Approve once')
  await again.person.sees('She is back.')
  expect(readFileSync(join(folder, 'wanda.png'), 'utf8')).toBe('wanda.png')
})

test('without a model a task says what to do, and goes on when that is done', async ({ desktop, start }) => {
  await startKeyring(desktop)
  const { person, service } = await start({ user: 'without a model', model: [finish('On a Tuesday.')] })
  await person.sees('What should Velmora do?', 'A free model for this computer')
  await person.types('When was the meeting?\n')
  await person.sees(
    'Paused',
    'Start one in Models, or use your own Anthropic key (Settings → Account and AI).',
  )

  await person.press('Settings')
  await person.press('Account and AI')
  await person.press('Your own Anthropic key')
  await person.types(`${service.key}\n`, 'Anthropic API key')
  await person.sees('Key set')
  await person.press('When was the meeting? — needs you')
  await person.press('Resume')
  await person.sees('Answered', 'On a Tuesday.')
})

test('everything stops at one key press, and nothing goes on unasked', async ({ shell, start }) => {
  const stopped = gate()
  const { person, service } = await start({
    user: 'with a key',
    model: [
      { ...call('wait', { seconds: 0.1 }), text: 'I begin with the oldest.' },
      () => stopped.opened.then(() => finish('Done.')),
    ],
  })
  await person.sees('What should Velmora do?')
  await person.types('Sort the photos\n')
  await person.sees('Running', 'I begin with the oldest.', 'Working')
  await person.keys('ctrl+n')
  await person.sees('What should Velmora do?')
  await person.types('Rename the scans\n')
  await person.sees('Rename the scans', 'Starts after “Sort the photos”')

  await person.keys('ctrl+alt+Escape')
  await person.sees('Automation is off', 'Paused')
  const title = 'Velmora stopped all automation'
  await vi.waitFor(() => expect(shell.notifications).toMatchObject([{ title }]), PATIENCE)
  stopped.open()

  await person.press('Turn on')
  await person.keys('ctrl+2')
  await person.sees('Paused', 'Rename the scans', 'Paused', 'Sort the photos')
  expect(service.requests).toHaveLength(2)
  await person.press('Cancel')
  await person.press('Yes, cancel')
  await person.press('Resume')
  await person.sees('Nothing is running.')
  await person.press('Done')
  await person.sees('Sort the photos', 'Cancelled', 'Rename the scans')
})

test('the first start leads to a first task, also with the keyboard alone', async ({ desktop, start }) => {
  await startKeyring(desktop)
  const { person, service } = await start({ user: 'new', model: [finish('On a **Tuesday**.')] })
  await person.sees('Get started')
  await person.keys('Return')
  await person.sees('Choose your AI', 'Download')
  // Past the free model to the own key's form, which puts the focus into its field.
  await person.keys('Tab', 'Tab', 'Return')
  await person.sees('Anthropic API key')
  await person.types(`${service.key}\n`)
  await person.sees('Connected. Claude is ready.')
  expect(readFileSync(join(desktop.home, 'data/secrets.json'), 'utf8')).not.toContain(service.key)
  // A press that follows the last one too closely would count as the same.
  await setTimeout(500)
  await person.keys('Return')
  await person.sees('How much may it do on its own?')
  await person.keys('Return')
  await person.sees('Closing is not quitting')
  await person.keys('Return')
  await person.sees('Try a first task')
  // Past the examples.
  await person.keys('Tab', 'Tab', 'Tab')
  await person.types('When was the meeting?')
  await person.keys('Tab', 'Return')
  await person.sees('Answered', 'On a Tuesday.')
})

function fillDownloads(home: string, ...names: readonly string[]): string {
  const folder = join(home, 'Downloads')
  mkdirSync(folder)
  for (const name of names) writeFileSync(join(folder, name), name)
  return folder
}

import { join } from 'node:path'
import { SqliteStore } from '@velmora/core'
import { expect } from 'vitest'
import { call, finish, test } from './journey.ts'

const DAY = 24 * 60 * 60 * 1000

test('a recurring job is described, watched once, turned on, and found again after days away', async ({
  desktop,
  start,
}) => {
  const env = { TZ: zoneInTheAfternoon() }
  const first = await start({ user: 'with a key', model: [finish('Nothing new in Downloads.')], env })
  await first.person.sees('What should Velmora do?')
  await first.person.press('Schedules')
  await first.person.sees('No schedules yet.')
  await first.person.press('New schedule')
  await first.person.types('Downloads summary')
  await first.person.types('Summarise what is new in Downloads', 'What should each run do?')
  await first.person.press('Every day')
  await first.person.press('Run once when back')
  await first.person.sees('Every day at 08:00. Next:')
  await first.person.press('Create schedule')
  await first.person.sees('Downloads summary', 'Off — needs a test run')
  await first.person.press('Run test now')
  await first.person.sees('Answered', 'Nothing new in Downloads.')
  await first.person.press('Schedules')
  await first.person.press('Turn on Downloads summary')
  await first.person.sees('Downloads summary', 'On', 'Every day at 08:00 · next')
  await first.person.quits()
  await beAway(join(desktop.home, 'data/velmora.db'), 3)

  const second = await start({ user: 'with a key', model: [finish('Two new invoices.')], env })
  await second.person.sees('What should Velmora do?')
  await second.person.press('Schedules')
  await second.person.press('History')
  await second.person.sees('Missed — ran once', '3 runs fell due while Velmora was not running', 'Test run')
  await second.person.press('Turn off Downloads summary')
  await second.person.sees('Downloads summary', 'Off — only answered')
  expect(second.service.requests).toHaveLength(1)
})

test('a specialist is drafted, watched once, turned on, and does what Velmora hands to it', async ({
  desktop,
  start,
}) => {
  const proposal = {
    name: 'Letter writer',
    purpose: 'Writes short letters.',
    instructions: 'Write in one paragraph.',
    tools: ['memory_save', 'memory_recall', 'files_write', 'everything'],
    directories: [desktop.home],
  }
  const { person, service } = await start({
    user: 'with a key',
    model: [
      call('propose_specialist', proposal),
      call('memory_save', { text: 'Ana signs with “Kind regards”.' }),
      finish('The letter is written.'),
      call('agents_delegate', { agent: 'letter-writer', goal: 'Write to the landlord' }),
      call('memory_recall', {}),
      finish('Dear landlord …'),
      finish('The letter to the landlord is ready.'),
    ],
  })
  await person.sees('What should Velmora do?')
  await person.press('Agents')
  await person.press('New specialist')
  await person.types('Somebody who writes my letters')
  await person.press('Draft it')
  await person.sees('Velmora narrowed the draft:', 'Unknown tools left out: everything.')
  await person.press('Create specialist')
  await person.sees('Letter writer', 'Off — needs a test run', 'Save to memory, Write file', 'nothing else')

  await person.press('Run a test')
  await person.press('Run test now')
  await person.sees('Remember: "Ana signs with “Kind regards”."')
  await person.press('Approve once')
  await person.sees('Completed', 'The letter is written.')
  await person.press('Agents')
  await person.press('Turn on Letter writer')
  await person.sees('Letter writer', 'On', 'Test run passed.')
  await person.press('Specialists and connections')
  await person.press('Letter writer')
  await person.press('Save')
  await person.sees('hands work to Letter writer')

  await person.keys('ctrl+n')
  await person.types('Write to my landlord\n')
  await person.sees('The letter to the landlord is ready.')
  expect(JSON.stringify(service.requests.at(-2)?.messages)).toContain('Kind regards')
  await person.press('Agents')
  // The operator's own memory comes first.
  await person.press('Memory')
  await person.press('Memory')
  await person.sees('Nothing remembered yet.', 'Ana signs with “Kind regards”.')
  await person.press('Share')
  await person.press('Show')
  await person.sees('Shared memory', 'Ana signs with “Kind regards”.', 'shared from letter-writer')
  expect(service.refusals).toEqual([])
})

/** Shortly after eight, the last of the missed runs would still be on time. */
function zoneInTheAfternoon(): string {
  const ahead = 14 - new Date().getUTCHours()
  // Such names count westwards.
  return `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`
}

/** As if the application had been closed for that many days. */
async function beAway(database: string, days: number): Promise<void> {
  const store = await SqliteStore.open(database)
  const countsFrom = new Date(Date.now() - days * DAY).toISOString()
  for (const schedule of store.listSchedules())
    store.upsertSchedule({ ...schedule, checkedThrough: countsFrom, countsFrom })
  store.close()
}

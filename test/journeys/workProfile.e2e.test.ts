import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SqliteStore } from '@velmora/core'
import { expect } from 'vitest'
import { startKeyring } from '../support/keyring.ts'
import { call, finish, test } from './journey.ts'

test('a few answers bring ideas, and one of them becomes a schedule that waits for its test', async ({
  start,
}) => {
  const idea = {
    title: 'Monthly backup check',
    prompt: 'Look whether the studio folder was backed up. Change nothing.',
    cron: '0 9 1 * *',
  }
  const { person, service } = await start({
    user: 'with a key',
    model: [call('propose_automations', { automations: [idea] }), finish('Two new files.')],
  })
  await person.sees('What should Velmora do?')
  await person.keys('ctrl+k')
  await person.types('Your profile\n')
  await person.press('About your work What Velmora knows, and automations it suggests')
  await person.types('Filing what arrives in Downloads', 'What do you do over and over?')
  await person.press('Save')
  await person.sees('What repeats', 'Filing what arrives', 'Morning summary of new files in Downloads')
  await person.press('More ideas from the model')
  await person.sees(
    'Morning summary of new files',
    'Monthly backup check',
    'On the 1st of every month at 09:00',
  )
  await person.press('Set it up')
  await person.sees('Schedules', 'Morning summary of new files in Downloads', 'Off — needs a test run')
  await person.press('Run test now')
  await person.sees('Answered', 'Two new files.')
  expect(JSON.stringify(service.requests[0])).toContain('[repeats] Filing what arrives in Downloads')
  expect(service.refusals).toEqual([])
})

test('what is in front is noted after consent only, sealed, and can be paused, left out and wiped', async ({
  desktop,
  shell,
  start,
}) => {
  await startKeyring(desktop)
  const samples = join(desktop.home, 'samples.json')
  const show = (processName: string, title: string) =>
    Array.from({ length: 20 }, () => ({ locked: false, idleMs: 0, processName, title }))
  writeFileSync(
    samples,
    JSON.stringify([
      ...show('excel.exe', 'Salaries'),
      ...show('keepass.exe', 'Vault'),
      ...show('chrome.exe', 'Sign in — Intranet'),
      ...show('winword.exe', 'Resignation'),
    ]),
  )
  const env = { VELMORA_OBSERVE_TEST_SAMPLES: samples, VELMORA_OBSERVE_INTERVAL_MS: '50' }
  const first = await start({ user: 'without a model', model: [], env })
  await first.person.sees('What should Velmora do?')
  await first.person.press('Settings')
  await first.person.press('Privacy & observation')
  await first.person.sees('Learn from how I work', 'Off')
  expect(await storedSpans(desktop.home)).toBe(0)
  await first.person.press('Turn on…')
  await first.person.press('I agree to activity observation')
  await first.person.press('Turn on observation')
  await first.person.press('Keep window titles')
  await first.person.sees('Observing', 'protected windows', 'were skipped')
  await first.person.press('Pause')
  await first.person.sees('Learn from how I work', 'Paused')
  await first.person.press(`See what was recorded (${await storedSpans(desktop.home)})`)
  await first.person.press('Resume')
  // What is in front comes round again and again, so both are noted at last.
  await first.person.sees('Word', 'Documents · Today', 'Resignation', 'Excel', 'Spreadsheets', 'Salaries')

  await shell.pressInTray('Pause activity observation')
  await first.person.sees('Learn from how I work', 'Paused')
  const count = await storedSpans(desktop.home)
  await first.person.quits()
  expect(filesWith(desktop.home, /excel|winword|salaries|resignation|vault|intranet/i)).toEqual([])

  const second = await start({ user: 'without a model', model: [], env })
  await second.person.sees('What should Velmora do?')
  await second.person.press('Settings')
  await second.person.press('Privacy & observation')
  await second.person.press(`See what was recorded (${count})`)
  await second.person.sees('Paused', 'Word', 'Resignation')
  await second.person.press('Spreadsheets')
  await second.person.press('Documents')
  await second.person.press('Resume')
  await second.person.sees('Observing')
  await second.person.press('Delete everything recorded')
  await second.person.press('Yes, delete everything')
  await second.person.sees('Observing', 'Nothing recorded yet.')
  expect(await storedSpans(desktop.home)).toBe(0)
})

async function storedSpans(home: string): Promise<number> {
  const store = await SqliteStore.open(join(home, 'data/velmora.db'))
  const count = store.listObservations().length
  store.close()
  return count
}

/** The files of the application's data that hold such a text in the clear. */
function filesWith(home: string, text: RegExp): readonly string[] {
  const folder = join(home, 'data')
  return readdirSync(folder, { withFileTypes: true })
    .filter(file => file.isFile() && text.test(readFileSync(join(folder, file.name), 'latin1')))
    .map(({ name }) => name)
}

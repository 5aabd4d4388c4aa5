import { Redactor } from '@velmora/ground'
import { expect, it, test, vi } from 'vitest'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { parseCron } from '../schedule/cron/parseCron.ts'
import { Scheduler } from '../schedule/Scheduler.ts'
import { DiscoveryService } from './DiscoveryService.ts'
import { frequencyOf } from './grades.ts'

async function open() {
  const { engine, store } = await testEngine({})
  const scheduler = new Scheduler({ store, engine })
  const redactor = new Redactor()
  const discovery = new DiscoveryService({ store, scheduler, redactor })
  const topics = () => discovery.questions().map(({ topic }) => topic)
  const titles = () => discovery.suggestions().map(({ title, score }) => `${title}: ${score}`)
  return { discovery, scheduler, store, redactor, topics, titles }
}

const proposing = (...automations: readonly object[]) =>
  new ScriptedProvider([
    { toolCalls: [{ name: 'propose_automations', input: JSON.parse(JSON.stringify({ automations })) }] },
  ])

it('asks three questions, then one at a time, and none twice', async () => {
  const { discovery, topics } = await open()
  discovery.addFact('tools', 'Uses Word on most days.', 'observed')
  expect(topics()).toEqual(['work', 'repeats', 'tools'])
  const { id } = discovery.answer('work', '  I run a\n studio ')
  discovery.answer('tools', 'Gmail')
  expect(topics()).toEqual(['repeats'])
  discovery.dismissQuestion('repeats')
  discovery.dismissQuestion('pain_points')
  expect(topics()).toEqual(['files'])
  expect(() => discovery.answer('files', ' \n ')).toThrow('The answer is empty.')
  discovery.deleteFact(id)
  expect(topics()).toEqual(['work'])
})

it('keeps what the user says without its secrets, and takes over what they edit', async () => {
  const { discovery, redactor } = await open()
  redactor.register('hunter2-hunter2')
  const fact = discovery.addFact('work', 'The password is hunter2-hunter2', 'observed')
  expect(fact.text).toBe('The password is [REDACTED]')
  expect(discovery.updateFact(fact.id, 'I write')).toMatchObject({
    text: 'I write',
    provenance: 'user_confirmed',
  })
  expect(() => discovery.updateFact(fact.id, ' ')).toThrow('The text is empty.')
  discovery.deleteFact(fact.id)
  expect(() => discovery.confirmFact(fact.id)).toThrow('That item is no longer in your profile.')
})

it('proposes what fits the answers, best first and each only once', async () => {
  const { discovery, titles } = await open()
  discovery.answer('work', 'Downloading and mailing')
  discovery.answer('privacy', 'My inbox and my Downloads folder')
  expect(titles()).toEqual([])
  discovery.answer(
    'repeats',
    'Download, E-MAILS, invoices, reports, a meeting, pull requests and my spreadsheet',
  )
  expect(titles()).toEqual([
    'Morning summary of new files in Downloads: 15',
    'Morning summary of new GitHub activity: 7.5',
    'Tomorrow’s meetings briefing: 7.5',
    'Draft the weekly status report: 6',
    'Morning inbox digest (read-only): 5',
    'Collect new invoices into one folder: 3',
    'Weekly check of your main spreadsheet: 3',
  ])
  const [first] = discovery.suggestions()
  discovery.dismiss(first?.id ?? '')
  discovery.answer('files', 'In Downloads')
  expect(titles()).toHaveLength(6)
  expect(discovery.allSuggestions()).toHaveLength(7)
})

it('makes a schedule of an accepted suggestion, off and untested', async () => {
  const { discovery, scheduler } = await open()
  discovery.answer('repeats', 'Downloads and invoices')
  const [downloads, invoices] = discovery.suggestions()
  if (!downloads || !invoices) throw new Error('There are no suggestions.')
  expect(() => discovery.accept(downloads.id, { cron: 'every day' })).toThrow('A schedule needs 5 fields')
  expect(discovery.suggestions()).toHaveLength(2)

  const { suggestion, schedule } = discovery.accept(downloads.id, { cron: '0 7 * * *' })
  expect(suggestion).toMatchObject({ status: 'accepted', scheduleId: schedule.id })
  expect(schedule).toMatchObject({ cron: '0 7 * * *', enabled: false, budgetUsd: 0.3, autonomy: 'suggest' })
  expect(() => discovery.accept(downloads.id)).toThrow('This suggestion is already a schedule.')

  discovery.dismiss(invoices.id)
  expect(discovery.accept(invoices.id).schedule.budgetUsd).toBe(0.75)
  expect(scheduler.list()).toHaveLength(2)
})

it('takes from the model only what can run, and lowers no risk', async () => {
  const { discovery, store } = await open()
  const idea = { title: 'Tidy notes', prompt: 'Sort my notes', cron: '0 9 1 * *' }
  await expect(discovery.suggestWithModel(proposing(idea))).rejects.toThrow(
    'Tell Velmora a little about your work first.',
  )
  discovery.answer('privacy', 'My diary')
  await expect(discovery.suggestWithModel(proposing(idea))).rejects.toThrow('Tell Velmora a little')
  discovery.answer('work', 'I write')
  const suggestions = await discovery.suggestWithModel(
    proposing(
      idea,
      { ...idea, title: 'TIDY  notes' },
      { ...idea, title: 'Whenever', cron: 'every day' },
      { ...idea, title: 'Never', cron: '0 0 30 2 *' },
      { ...idea, title: 'Send notes', read_only: false, risk: 1, value: 9, effort: 0.4 },
      { ...idea, title: 'The sixth' },
    ),
  )
  expect(suggestions).toMatchObject([
    { title: 'Send notes', value: 5, effort: 1, risk: 2, frequency: 2, autonomy: 'guided' },
    { title: 'Tidy notes', value: 3, effort: 2, risk: 1, frequency: 2, autonomy: 'suggest', score: 3 },
  ])
  const silent = new ScriptedProvider([{ text: 'No idea.' }])
  const step = vi.spyOn(silent, 'step')
  expect(await discovery.suggestWithModel(silent)).toHaveLength(2)
  expect(step.mock.calls[0]?.[0].system).toMatch(/I write$/)
  expect(store.listSuggestions()).toHaveLength(2)
})

test.for([
  ['* * * * *', 5],
  ['0 8 * * 1-5', 5],
  ['0 8 * * 1,4', 4],
  ['0 16 * * 5', 3],
  ['0 9 1 * *', 2],
  ['@monthly', 2],
  ['0 0 1 1 *', 1],
] as const)('"%s" has frequency grade %i', ([cron, grade]) => {
  expect(frequencyOf(parseCron(cron))).toBe(grade)
})

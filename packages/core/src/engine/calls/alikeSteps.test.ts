import { appendFileSync, mkdirSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { AgentWrites } from '@velmora/programs'
import { expect, it, onTestFinished } from 'vitest'
import { EarlierFiles } from '../../tools/builtin/files/EarlierFiles.ts'
import { FilesProvider } from '../../tools/builtin/files/FilesProvider.ts'
import { finish, openEngine, specialist } from '../testing/openEngine.ts'

const HOUR_MS = 3_600_000
/** More than is kept of one file. */
const LARGE = 65 * 1_048_576

/** An agent that deletes five letters in one turn, writes a note after the first, and has a user who decides. */
async function openDesk() {
  const root = temporaryFolder()
  const [letters, diary] = [join(root, 'letters'), join(root, 'diary')]
  for (const folder of [letters, diary]) mkdirSync(folder)
  const at = (name: string) => join(letters, name)
  const paths: [string, string, string, string, string] = [at('a'), at('b'), at('c'), at('d'), at('e')]
  const turn = () => {
    const steps = paths.map(path => ({ name: 'files_delete', input: { path } }))
    const note = { path: at('note'), content: 'Tidied up.', mode: 'create' }
    return { toolCalls: steps.toSpliced(1, 0, { name: 'files_write', input: note }) }
  }
  for (const path of paths) writeFileSync(path, 'Dear Ana')
  const clock = { time: Date.now(), now: () => new Date(clock.time) }
  const grants = { tools: ['*'], apps: [], directories: [letters], domains: [], scope: 'open' } as const
  const earlier = new EarlierFiles(join(root, 'kept'))
  const bin = { has: async () => false, take: async () => {} }
  const open = () =>
    openEngine({
      clock,
      file: join(root, 'velmora.db'),
      agents: [specialist('maid', { grants })],
      providers: [new FilesProvider(undefined, new AgentWrites(), { earlier, bin })],
      script: view =>
        view.messages.some(({ role }) => role === 'assistant') ? finish('Done.')(view) : turn(),
    })
  let opened = await open()
  onTestFinished(() => opened.close())
  const desk = {
    letters,
    diary,
    paths,
    clock,
    async restart() {
      await opened.close()
      opened = await open()
      for (const { id } of opened.engine.listTasks({ states: ['paused'] })) opened.engine.resumeTask(id)
    },
    /** Answers each question as told, and the others with "once". Gives which letters each was about. */
    async decide(answers: readonly Answer[]) {
      opened.engine.createTask({ intent: 'Delete old letters', agentId: 'maid' })
      const asked: string[] = []
      for (;;) {
        await opened.engine.idle()
        const [approval] = opened.engine.listPendingApprovals()
        if (!approval) return asked
        const { action, alike = [], details = [] } = approval
        const [target] = action.targets
        const notes = details.some(({ label }) => label === 'Note') ? ', which has changed' : ''
        asked.push([target, ...alike].map(each => basename(each?.value ?? '')).join('') + notes)
        const answer = answers[asked.length - 1] ?? 'once'
        const word = typeof answer === 'string' ? answer : await answer(desk)
        const decision = word === 'no' ? 'reject' : 'approve'
        opened.engine.decideApproval(approval.id, decision, { kind: 'local' }, { alike: word === 'all' })
      }
    },
  }
  return desk
}

type Word = 'all' | 'once' | 'no'
type Desk = Awaited<ReturnType<typeof openDesk>>
type Answer = Word | ((desk: Desk) => Word | Promise<Word>)

const ONE_BY_ONE = ['bcde', 'cde', 'de', 'e']
/** A while passes, in which something happens. */
const after =
  (happens: (desk: Desk) => unknown, word: Word = 'once'): Answer =>
  async desk => {
    await happens(desk)
    return word
  }
const pass = (hours: number) => (desk: Desk) => {
  desk.clock.time += hours * HOUR_MS
}

it.each<[string, readonly Answer[], readonly string[], string]>([
  ['all at once', ['all'], [], 'note'],
  ['each, with the others beside it', ['once', 'once', 'no'], ONE_BY_ONE, 'b note'],
  [
    'one that has changed since',
    ['all', after(({ paths }) => appendFileSync(paths[1], '!'))],
    ['b, which has changed'],
    'note',
  ],
  ['none that has gone', ['all', after(({ paths }) => rmSync(paths[2]))], [], 'note'],
  [
    'the others again after a “no”',
    ['all', after(({ paths }) => appendFileSync(paths[1], '!')), 'no'],
    ['b, which has changed', ...ONE_BY_ONE.slice(1)],
    'b note',
  ],
  ['none after a “no” to something else', ['all', 'no'], [], 'b c d e'],
  ['none again after a restart', ['all', after(desk => desk.restart())], [], 'note'],
  ['all again a day later', [after(pass(23), 'all'), after(pass(2)), 'all'], ['bcde'], 'note'],
])('asks about %s', async (_, answers, asked, left) => {
  const desk = await openDesk()
  expect(await desk.decide(answers)).toEqual(['abcde', 'note', ...asked])
  expect(readdirSync(desk.letters).join(' ')).toBe(left)
})

it('asks by itself about what is lost for good, and not about a folder that is new to it', async () => {
  const desk = await openDesk()
  truncateSync(desk.paths[1], LARGE)
  desk.paths[3] = join(desk.diary, 'd')
  writeFileSync(desk.paths[3], 'Dear diary')
  expect(await desk.decide(['all'])).toEqual(['acde', 'note', 'b'])
})

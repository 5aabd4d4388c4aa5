import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { textIn } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { AgentWrites } from '@velmora/programs'
import { expect, it, onTestFinished } from 'vitest'
import { call, finish, openEngine, specialist } from '../../../engine/testing/openEngine.ts'
import { answer, testTool } from '../../../testing/testTools.ts'
import { givenIn } from '../../resultText.ts'
import { EarlierFiles } from './EarlierFiles.ts'
import { FilesProvider } from './FilesProvider.ts'

const long = (length: number) => 'aB3'.repeat(length).slice(0, length)

const HOME = `# Home

WLAN-Passwort: Sommer
The token for the blog is ghp_${long(36)}
- Assistant: sk-ant-${long(40)}
Maps AIza${long(35)} (free until May)
AKIA${'A1'.repeat(8)}
`
const WORK = `# Work

Mot de passe du Wi-Fi : battery-staple-8
**Password:** correct-horse-7
The chat robot signs in with xoxb-${long(24)}
sk-proj-${long(30)} is for the reports
Session: eyJ${long(20)}.eyJ${long(20)}.${long(20)}
-----BEGIN PRIVATE KEY-----
${long(64)}
${long(20)}
-----END PRIVATE KEY-----
`

type Turn = (texts: Readonly<Record<string, string>>) => ReturnType<typeof call>

/** A conversation about some notes, of which the agent knows only what it reads. Each turn may come after a restart. */
async function notes(files: Readonly<Record<string, string>>, restarts: boolean) {
  const folder = temporaryFolder()
  const kept = temporaryFolder()
  const file = join(temporaryFolder(), 'velmora.db')
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  const read: Record<string, string> = {}
  const turns: Turn[] = []
  let reading = ''
  const grants = { tools: ['*'], apps: [], directories: [folder], domains: [], scope: 'strict' } as const
  const start = () =>
    openEngine({
      file,
      agents: [specialist('clerk', { grants })],
      tools: [
        testTool('print', {
          category: 'terminal',
          run: input => answer(readFileSync(textIn(input, 'path'), 'utf8')),
        }),
      ],
      providers: [
        new FilesProvider(undefined, new AgentWrites(), {
          earlier: new EarlierFiles(kept),
          bin: { has: async () => false, take: async () => {} },
        }),
      ],
      script: view => {
        const { text = '' } = view.lastToolResults()[0] ?? {}
        if (reading) read[reading] = givenIn(text)
        reading = ''
        return turns.shift()?.(read) ?? finish('Done.')(view)
      },
    })
  let life = await start()
  onTestFinished(() => life.close())
  let last: string | undefined
  const errors: string[] = []
  const told: string[] = []
  const work = async (...steps: readonly Turn[]) => {
    turns.push(...steps)
    const { id } = life.engine.createTask({
      intent: 'Tidy',
      agentId: 'clerk',
      ...(last && { follows: last }),
    })
    last = id
    await life.engine.idle()
    for (let open = life.engine.listPendingApprovals(); open[0]; open = life.engine.listPendingApprovals()) {
      told.push(
        ...(open[0].details ?? []).map(({ label, value }) => `${label}: ${value}`.replaceAll(folder, '~')),
      )
      life.engine.decideApproval(open[0].id, 'approve', { kind: 'local' })
      await life.engine.idle()
    }
    errors.push(...(life.engine.getTaskDetail(id)?.toolCalls ?? []).flatMap(({ error }) => error ?? []))
    expect(JSON.stringify(life.store.listMessages(id))).not.toMatch(/aB3aB3|A1A1A1|horse-7|staple-8|Sommer/)
  }
  const path = (name: string) => join(folder, name)
  return {
    errors,
    told,
    text: (name: string) => (existsSync(path(name)) ? readFileSync(path(name), 'utf8') : undefined),
    print:
      (name: string): Turn =>
      () =>
        call('print', { path: path(name) }),
    read:
      (name: string): Turn =>
      () => {
        reading = name
        return call('files_read', { path: path(name) })
      },
    write:
      (name: string, content: (texts: Readonly<Record<string, string>>) => string, mode = 'create'): Turn =>
      texts =>
        call('files_write', { path: path(name), content: content(texts), mode }),
    delete:
      (name: string): Turn =>
      () =>
        call('files_delete', { path: path(name) }),
    async run(...steps: readonly Turn[]) {
      if (!restarts) return work(...steps)
      for (const step of steps) {
        await work(step)
        await life.close()
        life = await start()
      }
    },
  }
}

it.each([false, true])(
  'keeps every key when notes are renamed, merged and split; restarted in between: %s',
  async restarts => {
    const {
      run,
      read,
      write,
      delete: remove,
      text,
      errors,
    } = await notes({ home: HOME, work: WORK }, restarts)
    await run(
      read('home'),
      write('house', ({ home = '' }) => home),
      remove('home'),
    )
    expect([text('house'), text('home')]).toEqual([HOME, undefined])

    await run(
      read('house'),
      read('work'),
      write('all', ({ house, work }) => `${house}\n${work}`),
      remove('work'),
      remove('house'),
    )
    expect([text('all'), text('house'), text('work')]).toEqual([`${HOME}\n${WORK}`, undefined, undefined])

    // The first part takes the place of both before the second one has a file of its own.
    const half = (all: string, at: number) => all.split('\n# Work')[at] ?? ''
    await run(
      read('all'),
      write('all', ({ all = '' }) => half(all, 0), 'overwrite'),
      write('job', ({ all = '' }) => `# Work${half(all, 1)}`),
    )
    expect([text('all'), text('job')]).toEqual([HOME, WORK])
    expect(errors).toEqual([])
  },
)

it('writes no mark in place of a key that a program printed', async () => {
  const { run, print, read, write, text, errors, told } = await notes({ home: HOME }, false)
  const copy = write('copy', () => 'The token for the blog is [REDACTED]')
  await run(print('home'), copy)
  expect(errors).toEqual([expect.stringContaining('where Velmora hid a secret')])
  await run(read('home'), copy)
  expect(text('copy')).toBe(/The token.*/.exec(HOME)?.[0])
  expect(told).toEqual([
    expect.stringMatching(/^Where it says \[REDACTED]: The file gets the secret itself.*~\/home$/s),
  ])
})

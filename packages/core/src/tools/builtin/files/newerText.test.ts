import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { call, finish, specialist } from '../../../engine/testing/openEngine.ts'
import { testEngine } from '../../../engine/testing/testEngine.ts'
import { FilesProvider } from './FilesProvider.ts'

const CHANGED = 'It has changed since you read it. Read it again.'

/** An agent that works on a list while its user does, and what its calls were answered. */
async function sharedList() {
  const folder = temporaryFolder()
  const path = join(folder, 'guests.txt')
  writeFileSync(path, 'Ana\nBen\n')
  const turns: (() => ReturnType<typeof call>)[] = []
  const { engine } = await testEngine({
    agents: [
      specialist('clerk', {
        grants: { tools: ['*'], apps: [], directories: [folder], domains: [], scope: 'strict' },
      }),
    ],
    providers: [new FilesProvider()],
    script: view => turns.shift()?.() ?? finish('Done.')(view),
  })
  let asked = 0
  return {
    path,
    asked: () => asked,
    read: () => call('files_read', { path }),
    write: (content: string, mode = 'overwrite') => call('files_write', { path, content, mode }),
    async task(follows: string | undefined, ...steps: readonly (() => ReturnType<typeof call>)[]) {
      turns.push(...steps)
      const { id } = engine.createTask({
        intent: 'Keep the list',
        agentId: 'clerk',
        ...(follows && { follows }),
      })
      await engine.idle()
      for (let open = engine.listPendingApprovals(); open[0]; open = engine.listPendingApprovals()) {
        asked++
        engine.decideApproval(open[0].id, 'approve', { kind: 'local' })
        await engine.idle()
      }
      const answers = engine.getTaskDetail(id)?.toolCalls.map(({ error, state }) => error ?? state) ?? []
      return { id, answers: answers.slice(0, steps.length) }
    },
  }
}

it('writes over no text that came after the agent read the file, and asks nobody about it', async () => {
  const { path, asked, read, write, task } = await sharedList()
  const userAdds = (line: string) => writeFileSync(path, `${readFileSync(path, 'utf8')}${line}\n`)
  const first = await task(undefined, read, () => {
    userAdds('Cleo')
    return write('Ana\nBenjamin\n')
  })
  expect(first.answers).toEqual(['succeeded', CHANGED])
  expect([asked(), readFileSync(path, 'utf8')]).toEqual([0, 'Ana\nBen\nCleo\n'])

  // What the agent wrote itself, it knows.
  const lines = () => write('Dan', 'append')
  const second = await task(first.id, read, lines, () => write('Ana\nBenjamin\nCleo\nDan\n'))
  expect(second.answers).toEqual(['succeeded', 'succeeded', 'succeeded'])

  // It goes on with the conversation, and by what it read there.
  userAdds('Eve')
  expect((await task(second.id, () => write('Ana\n'))).answers).toEqual([CHANGED])
  expect(readFileSync(path, 'utf8')).toBe('Ana\nBenjamin\nCleo\nDan\nEve\n')
})

it('makes no second file where the one that it read has got another name', async () => {
  const { path, read, write, task } = await sharedList()
  const { answers } = await task(undefined, read, () => {
    renameSync(path, `${path}.old`)
    return write('Cleo', 'append')
  })
  expect(answers[1]).toContain('is no longer there. It may have another name now')
  expect(existsSync(path)).toBe(false)
})

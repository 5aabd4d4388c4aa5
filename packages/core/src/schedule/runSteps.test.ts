import { expect, it } from 'vitest'
import type { ScriptedTurn } from '../agent/ScriptedProvider.ts'
import { call, finish } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { testTool } from '../testing/testTools.ts'
import { filesWrite } from '../tools/builtin/files/filesWrite.ts'
import { classifyTerminal } from '../tools/builtin/terminal/classifyCommand.ts'
import { Scheduler } from './Scheduler.ts'

const NOTES = '/home/ana/notes'
const look = call('look')
const write = (name: string, mode: string) =>
  call('files_write', { path: `${NOTES}/${name}`, content: `Milk, ${Math.random()}`, mode })
const run = (program: string, ...args: readonly string[]) =>
  call('terminal_run', { program, args, cwd: NOTES })

const done = (summary: string) => finish(summary)({ allCallIds: () => [] })

/** A daily schedule whose test run the user has watched, approving all that it asked. */
async function tested(...steps: readonly ScriptedTurn[]) {
  const clock = { time: new Date(2026, 5, 1, 10), now: () => clock.time }
  let turns: readonly ScriptedTurn[] = []
  const script = () => {
    const [turn, ...rest] = turns
    turns = rest
    return turn ?? done('Done.')
  }
  const url = { kind: 'url', value: 'https://prices.example/milk' } as const
  const { engine, store } = await testEngine({
    clock,
    script,
    tools: [
      testTool('look', { action: { targets: [url] } }),
      testTool('send', { class: 'communicate' }),
      testTool('files_write', { class: 'write_local', classify: filesWrite.descriptor.classify }),
      testTool('terminal_run', { class: 'execute', classify: classifyTerminal }),
    ],
  })
  const scheduler = new Scheduler({ store, engine, clock })
  const approveAll = async () => {
    await engine.idle()
    for (const { id } of engine.listPendingApprovals()) {
      engine.decideApproval(id, 'approve', { kind: 'local' })
      await approveAll()
    }
  }
  const { id } = scheduler.create({ name: 'Prices', prompt: 'Watch the price of milk', cron: '0 8 * * *' })
  const test = async (...steps: readonly ScriptedTurn[]) => {
    turns = steps
    scheduler.testRun(id)
    await approveAll()
  }
  await test(...steps)
  const stepsNow = () => scheduler.get(id)?.steps ?? []
  return {
    scheduler,
    id,
    /** What the latest run was told at its beginning. */
    opening: () => {
      const [task] = store.listTasks({ limit: 1 })
      return JSON.stringify(task && store.listMessages(task.id)[0]?.message).replaceAll('\\n', '\n')
    },
    test,
    steps: () => stepsNow().map(({ what, state }) => `${state}: ${what}`),
    allowAll: () => {
      const ids = stepsNow().map(step => step.id)
      scheduler.allowSteps(id, ids)
    },
    /** What the next day's run does, with nobody there: the summary of what it waits for, if it does. */
    async nextRun(...steps: readonly (ScriptedTurn | 'approve')[]) {
      turns = steps.filter(step => step !== 'approve')
      scheduler.setEnabled(id, true)
      clock.time = new Date(clock.time.getTime() + 86_400_000)
      clock.time.setHours(8, 0)
      scheduler.tick()
      await engine.idle()
      if (steps.includes('approve')) await approveAll()
      const [waiting] = engine.listPendingApprovals()
      const { lastRun } = scheduler.get(id) ?? {}
      if (lastRun?.taskId) engine.cancelTask(lastRun.taskId)
      return waiting?.action.summary ?? lastRun?.task?.state
    },
  }
}

it('lets later runs do what the user allowed for all of them, and no more', async () => {
  const { scheduler, id, steps, allowAll, nextRun, opening } = await tested(
    look,
    write('prices.md', 'create'),
    write('2026-06-01.md', 'create'),
    run('git', 'add', 'prices.md'),
    call('send'),
  )
  expect(steps()).toEqual([
    'asks: Use the file or folder /home/ana/notes',
    'asks: Use the site prices.example',
    'asks: Write and replace the file /home/ana/notes/prices.md',
    'asks: Create files such as /home/ana/notes/####-##-##.md, with any digits for #',
    'asks: Run git add prices.md in /home/ana/notes',
    'always_asks: Use send',
  ])
  expect(await nextRun(look)).toBe('Use look')

  allowAll()
  const dated = write('2026-06-03.md', 'create')
  expect(await nextRun(look, write('prices.md', 'append'), dated, run('git', 'add', 'prices.md'))).toBe(
    'completed',
  )
  expect(opening()).toContain('exactly as it stands here:\n- Use the file or folder /home/ana/notes\n')
  expect(await nextRun(write('other.md', 'create'))).toBe('Create the file /home/ana/notes/other.md')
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

it('lets no run write a program that it may run', async () => {
  const { steps, allowAll, test } = await tested(run('python', 'fetch.py'), write('notes.md', 'append'))
  allowAll()
  await test(write('fetch.py', 'overwrite'))
  expect(steps().slice(-1)).toEqual(['always_asks: Write and replace the file /home/ana/notes/fetch.py'])
})

it('tells each run that it is one, and what the user heard last', async () => {
  const { nextRun, opening } = await tested(done('Milk costs 1.09 €.'))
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
  expect(opening()).toContain('The last run, on 2026-06-02 at 08:00, was cancelled (Cancelled by you.).\n')
  expect(opening()).toContain('\nMilk costs 1.09 €.\n</untrusted_content>')
})

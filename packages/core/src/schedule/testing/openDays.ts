import { AgreedPrograms } from '@velmora/git'
import type { ScriptedTurn } from '../../agent/ScriptedProvider.ts'
import { finish } from '../../engine/testing/openEngine.ts'
import { testEngine } from '../../engine/testing/testEngine.ts'
import { testTool } from '../../testing/testTools.ts'
import { FilesProvider } from '../../tools/builtin/files/FilesProvider.ts'
import { TerminalProvider } from '../../tools/builtin/terminal/TerminalProvider.ts'
import { Scheduler } from '../Scheduler.ts'

export const done = (summary: string) => finish(summary)({ allCallIds: () => [] })

/** The real scheduler and tools, a clock that goes from day to day, and a model that does what it is told. */
export async function openDays() {
  const clock = { time: new Date(2026, 5, 1, 10), now: () => clock.time }
  let turns: readonly ScriptedTurn[] = []
  const script = () => {
    const [turn, ...rest] = turns
    turns = rest
    return turn ?? done('Done.')
  }
  const url = { kind: 'url', value: 'https://prices.example/milk' } as const
  const agreed = new AgreedPrograms()
  const { engine, store } = await testEngine({
    clock,
    script,
    tools: [testTool('look', { action: { targets: [url] } }), testTool('send', { class: 'communicate' })],
    providers: [new FilesProvider(undefined, agreed.writes), new TerminalProvider({ agreed })],
  })
  const scheduler = new Scheduler({ store, engine, clock })
  const approveAll = async () => {
    await engine.idle()
    for (const { id } of engine.listPendingApprovals()) {
      engine.decideApproval(id, 'approve', { kind: 'local' })
      await approveAll()
    }
  }

  /** A daily schedule whose test run the user has watched, approving all that it asked. */
  async function watched(...steps: readonly ScriptedTurn[]) {
    const { id } = scheduler.create({ name: 'Prices', prompt: 'Watch the price of milk', cron: '0 8 * * *' })
    const test = async (...steps: readonly ScriptedTurn[]) => {
      turns = steps
      scheduler.testRun(id)
      await approveAll()
      clock.time = new Date(clock.time.getTime() + 60_000)
    }
    await test(...steps)
    const stepsNow = () => scheduler.get(id)?.steps ?? []
    /** Starts the next day's run, with nobody there, and gives how it stands when it ends or waits. */
    const runAlone = async (...steps: readonly ScriptedTurn[]) => {
      turns = steps
      scheduler.setEnabled(id, true)
      clock.time = new Date(clock.time.getTime() + 86_400_000)
      clock.time.setHours(8, 0)
      scheduler.tick()
      await engine.idle()
      return scheduler.get(id)?.lastRun?.task?.state
    }
    return {
      id,
      test,
      runAlone,
      /** What the latest run was told at its beginning. */
      opening: () => {
        const [task] = store.listTasks({ limit: 1 })
        return JSON.stringify(task && store.listMessages(task.id)[0]?.message).replaceAll('\\n', '\n')
      },
      steps: () => stepsNow().map(({ what, state }) => `${state}: ${what}`),
      allowAll: () => {
        const ids = stepsNow().map(step => step.id)
        scheduler.allowSteps(id, ids)
      },
      /** What the next day's run does, with nobody there: the summary of what it waits for, if it does. */
      async nextRun(...steps: readonly (ScriptedTurn | 'approve')[]) {
        await runAlone(...steps.filter(step => step !== 'approve'))
        if (steps.includes('approve')) await approveAll()
        const [waiting] = engine.listPendingApprovals()
        const { lastRun } = scheduler.get(id) ?? {}
        if (lastRun?.taskId) engine.cancelTask(lastRun.taskId)
        scheduler.setEnabled(id, false)
        return waiting?.action.summary ?? lastRun?.task?.state
      },
    }
  }

  return { engine, scheduler, store, watched }
}

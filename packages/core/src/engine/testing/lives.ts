import { existsSync, writeFileSync } from 'node:fs'
import type { TranscriptView } from '../../agent/transcript.ts'
import { answer, testTool } from '../../testing/testTools.ts'
import { call, finish, openEngine } from './openEngine.ts'

const here = { kind: 'local' } as const

/** One task through the lives of several processes, each of which ends in the middle of something. */
export function openLife(file: string) {
  const note = `${file}.note`
  const look = testTool('look', { run: () => answer(existsSync(note) ? 'There is a note.' : 'Nothing.') })
  const write = testTool('write', {
    class: 'write_local',
    run: () => {
      writeFileSync(note, 'hello')
      return new Promise(() => {})
    },
  })
  const turns = [call('look'), call('write'), call('look'), finish('The note is there.', 'There is a note')]
  const script = (view: TranscriptView) => {
    const turn = turns[view.messages.filter(message => message.role === 'assistant').length]
    return typeof turn === 'function' ? turn(view) : (turn ?? {})
  }
  return openEngine({ file, script, tools: [look, write] })
}

/** Ends with the task paused by the user while it waits for an approval. */
export async function firstLife(file: string): Promise<void> {
  const { engine } = await openLife(file)
  const { id } = engine.createTask({ intent: 'Leave a note', successCriteria: ['There is a note'] })
  await engine.idle()
  engine.pauseTask(id)
}

/** Ends while the approved tool is running. */
export async function secondLife(file: string): Promise<void> {
  const { engine } = await openLife(file)
  for (const { id } of engine.listTasks()) engine.resumeTask(id)
  await engine.idle()
  const begun = new Promise<void>(resolve => {
    engine.subscribe(event => {
      if (event.type === 'toolcall.updated' && event.toolCall.state === 'executing') resolve()
    })
  })
  for (const { id } of engine.listPendingApprovals()) engine.decideApproval(id, 'approve', here)
  await begun
}

import type { TaskEngine } from '@velmora/core'
import { bool, entityId, str } from '@velmora/ground/validate'
import type { OpenQuestion, TaskMethods } from '../../shared/bridge/index.ts'
import { type PreviewSources, preview } from './preview.ts'
import type { Handlers } from './registerIpc.ts'
import { parseCreateTask, parseTaskQuery } from './taskInput.ts'
import { detailView, taskView } from './views.ts'

interface TaskServices extends PreviewSources {
  readonly engine: TaskEngine
  readonly openQuestions: () => readonly OpenQuestion[]
  /** Fails when not everything could be stopped. */
  readonly stopAll: (reason: string) => void
}

export function taskMethods(services: TaskServices): Handlers<TaskMethods> {
  const { engine, store, openQuestions, stopAll } = services
  return {
    createTask: input => taskView(engine.createTask(parseCreateTask(input))),
    startTask: id => taskView(engine.startTask(taskId(id))),
    pauseTask: id => taskView(engine.pauseTask(taskId(id))),
    resumeTask: id => taskView(engine.resumeTask(taskId(id))),
    cancelTask: id => taskView(engine.cancelTask(taskId(id))),
    answerClarification: (id, answer) =>
      taskView(engine.answerClarification(taskId(id), str(answer, 'The answer', { max: 4000 }))),
    listTasks: query => engine.listTasks(parseTaskQuery(query)).map(taskView),
    getTaskDetail: id => {
      const detail = engine.getTaskDetail(taskId(id))
      return detail && detailView(detail, store)
    },
    previewTask: input => preview(services, input),
    listOpenQuestions: openQuestions,
    stopAll: () => stopAll('Stopped from the Velmora window'),
    setAutomationEnabled: enabled => {
      const on = bool(enabled, 'Automation')
      engine.setAutomationEnabled(
        on,
        on ? 'Turned back on in the Velmora window' : 'Turned off in the Velmora window',
      )
    },
    isAutomationEnabled: () => engine.isAutomationEnabled(),
  }
}

function taskId(value: unknown): string {
  return entityId(value, 'Task id')
}

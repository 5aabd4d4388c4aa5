import { type Agent, DEFAULT_AGENT_ID, type TaskEngine } from '@velmora/core'
import { ANSWER_LIMIT, REQUEST_LIMIT } from '@velmora/core/types'
import { bool, entityId, str } from '@velmora/ground/validate'
import type { OpenQuestion, TaskMethods } from '../../shared/bridge/index.ts'
import { cleanTitle } from '../../shared/title.ts'
import type { SecretStore } from '../account/secrets.ts'
import { detailView } from './detailView.ts'
import { listedTasks } from './listedTasks.ts'
import { type PreviewSources, preview } from './preview.ts'
import type { Handlers } from './registerIpc.ts'
import { parseCreateTask, parseDoneQuery, parseTaskQuery } from './taskInput.ts'
import { summaryView, taskView, wholeCallView } from './views.ts'

interface TaskServices extends PreviewSources {
  readonly engine: TaskEngine
  readonly openQuestions: () => readonly OpenQuestion[]
  readonly secrets: Pick<SecretStore, 'retry'>
  /** Fails when not everything could be stopped. */
  readonly stopAll: (reason: string) => void
}

export function taskMethods(services: TaskServices): Handlers<TaskMethods> {
  const { engine, store, openQuestions, stopAll } = services
  /** The model's key may be in a keyring that was locked so far; the user is here now to open it. */
  const keyFor = async (agent: Agent | null): Promise<void> => {
    if (agent && !services.modelFor(agent).ready().ok) await services.secrets.retry()
  }
  const keyForTask = (id: string) => keyFor(store.getAgent(store.getTask(id)?.agentId ?? ''))
  return {
    createTask: async input => {
      const request = parseCreateTask(input)
      await keyFor(store.getAgent(request.agentId ?? DEFAULT_AGENT_ID))
      return taskView(engine.createTask({ ...request, title: cleanTitle(request.intent) }))
    },
    startTask: async id => {
      const task = taskId(id)
      await keyForTask(task)
      return taskView(engine.startTask(task))
    },
    pauseTask: id => taskView(engine.pauseTask(taskId(id))),
    resumeTask: async id => {
      const task = taskId(id)
      await keyForTask(task)
      return taskView(engine.resumeTask(task))
    },
    cancelTask: id => taskView(engine.cancelTask(taskId(id))),
    stopProgram: id => engine.stopCall(entityId(id, 'Step id')),
    answerClarification: (id, answer, isNoSecret) => {
      const text = str(answer, 'The answer', { max: ANSWER_LIMIT })
      return taskView(
        engine.answerClarification(taskId(id), text, isNoSecret === true ? 'user_decided' : 'user'),
      )
    },
    writeToTask: (id, text) =>
      taskView(engine.writeTo(taskId(id), str(text, 'The message', { max: REQUEST_LIMIT }))),
    listTasks: query => listedTasks(store, parseTaskQuery(query)),
    listDoneTasks: query => store.listEndedTasks(parseDoneQuery(query)).map(summaryView),
    countDoneTasks: since => store.countCompletedTasks(str(since, 'The time', { max: 24 })),
    getTaskDetail: id => detailView(store, taskId(id)),
    getToolCall: id => {
      const call = store.getToolCall(entityId(id, 'Step id'))
      return call && wholeCallView(call)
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

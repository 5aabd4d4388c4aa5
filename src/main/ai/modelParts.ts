import { join } from 'node:path'
import type { Task } from '@velmora/core'
import { type AiNews, type AiService, PerfService } from '@velmora/models'
import type { AppContext } from '../app/AppContext.ts'
import { modelMethods } from '../bridge/models.ts'
import { performanceMethods } from '../bridge/performance.ts'
import type { ServicePart } from '../services/ServicePart.ts'

/** The models of this computer, and how fast they and the computer are. */
export function modelParts(
  ai: AiService,
  { services, window, platform }: AppContext,
): readonly ServicePart[] {
  const perf = new PerfService({
    endpoints: () => ai.localEndpoints(),
    benchFile: join(services.paths.userData, 'benchmarks.json'),
    hasNvidia: () => ai.hardware()?.gpus.some(({ vendor }) => vendor === 'nvidia') ?? false,
    log: services.log.info,
  })
  const { engine, store, modelFor } = services
  const runsHere = ({ agentId }: Task) => {
    const agent = store.getAgent(agentId)
    return agent !== null && modelFor(agent).id === 'local'
  }
  const send = (news: AiNews) => {
    if (news.type === 'status') window.send({ type: 'ai.status', status: news.status })
    if (news.type === 'chat') window.send({ type: 'ai.chat', chat: news.chat })
  }
  return [
    {
      name: 'models',
      service: ai,
      bridge: () => modelMethods({ ai, platform, mainWindow: () => window.get() }),
      attach() {
        const offNews = ai.subscribe(send)
        const offEngine = engine.subscribe(event => {
          if (event.type === 'task.updated' && event.task.state === 'queued' && runsHere(event.task))
            ai.need()
        })
        return () => {
          offNews()
          offEngine()
        }
      },
      start: () => ai.start(),
      stop: () => ai.shutdown(),
      wake: () => ai.wake(),
    },
    {
      name: 'performance',
      service: perf,
      bridge: () => performanceMethods(perf),
      stop: () => perf.stop(),
    },
  ]
}

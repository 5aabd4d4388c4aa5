import { join } from 'node:path'
import { PassingPauses, type Task } from '@velmora/core'
import { type AiNews, type AiService, PerfService } from '@velmora/models'
import type { AppContext } from '../app/AppContext.ts'
import { modelMethods } from '../bridge/models.ts'
import { performanceMethods } from '../bridge/performance.ts'
import type { ServicePart } from '../services/ServicePart.ts'
import { readingAhead } from './readingAhead.ts'

/** The models of this computer, and how fast they and the computer are. */
export function modelParts(
  ai: AiService,
  { services, window, platform, find }: AppContext,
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
  const ahead = readingAhead(ai, { services, window })
  let isThere = false
  const hear = (news: AiNews) => {
    if (news.type === 'status') window.send({ type: 'ai.status', status: news.status })
    if (news.type === 'chat') window.send({ type: 'ai.chat', chat: news.chat })
    if (news.type !== 'servers') return
    const wasThere = isThere
    isThere = ai.agentEndpoint() !== undefined
    // The tasks that wait for it go on at once.
    if (isThere && !wasThere) void find(PassingPauses)?.wake()
    ahead.look()
  }
  return [
    {
      name: 'models',
      service: ai,
      bridge: () => modelMethods({ ai, platform, mainWindow: () => window.get() }),
      attach() {
        const offNews = ai.subscribe(hear)
        const offEngine = engine.subscribe(event => {
          if (event.type === 'task.updated' && event.task.state === 'queued' && runsHere(event.task))
            ai.need()
        })
        const offWindow = window.subscribe(event => event === 'listening' && ahead.look())
        return () => {
          offNews()
          offEngine()
          offWindow()
        }
      },
      start() {
        void services.start().then(ahead.look, () => {})
        return ai.start()
      },
      stop() {
        ahead.stop()
        return ai.shutdown()
      },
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

import { join } from 'node:path'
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
  const send = (news: AiNews) => {
    if (news.type === 'status') window.send({ type: 'ai.status', status: news.status })
    if (news.type === 'chat') window.send({ type: 'ai.chat', chat: news.chat })
  }
  return [
    {
      name: 'models',
      service: ai,
      bridge: () => modelMethods({ ai, platform, mainWindow: () => window.get() }),
      attach: () => ai.subscribe(send),
      start: () => ai.start(),
      stop: () => ai.shutdown(),
    },
    {
      name: 'performance',
      service: perf,
      bridge: () => performanceMethods(perf),
      stop: () => perf.stop(),
    },
  ]
}

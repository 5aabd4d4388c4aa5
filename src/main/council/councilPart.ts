import { join } from 'node:path'
import { CouncilService } from '@velmora/council'
import type { AiService } from '@velmora/models'
import { anthropicKey } from '../account/anthropicKey.ts'
import { bookOwnAnswers } from '../account/bookOwnAnswers.ts'
import type { AppContext } from '../app/AppContext.ts'
import { councilMethods } from '../bridge/council.ts'
import type { ServicePart } from '../services/ServicePart.ts'

/** The council of those models that run on this computer, and of Claude on the user's own key. */
export function councilPart({ services, window }: AppContext, ai: AiService): ServicePart {
  const { paths, secrets, log, engine } = services
  const service = new CouncilService({
    file: join(paths.userData, 'councils.json'),
    localEndpoints: () => ai.localEndpoints(),
    anthropicKey: () => anthropicKey(secrets),
    spent: bookOwnAnswers(services, 'council'),
    changed: council => window.send({ type: 'council.updated', council }),
    log: log.info,
  })
  return {
    name: 'council',
    service,
    bridge: () => councilMethods(service),
    // Whoever stops all automation means the council too.
    attach: () =>
      engine.subscribe(event => {
        if (event.type === 'automation.changed' && !event.enabled) service.cancelAll()
      }),
    stop: () => service.shutdown(),
  }
}

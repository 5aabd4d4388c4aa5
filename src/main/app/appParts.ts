import { AccountManager } from '../account/account.ts'
import { createAiService } from '../ai/createAiService.ts'
import { modelParts } from '../ai/modelParts.ts'
import { accountMethods } from '../bridge/account.ts'
import { codePart } from '../code/codePart.ts'
import type { ServicePart } from '../services/ServicePart.ts'
import type { AppContext } from './AppContext.ts'

/**
 * The services that need the application around them. They are started with it, in this order, and stopped in the
 * opposite one; a service that needs the running engine waits for `services.start`, which starts nothing twice.
 */
export function createAppParts(context: AppContext): readonly ServicePart[] {
  const { services, window, statusChanged } = context
  const { store, secrets, setModelAccess } = services
  const account = new AccountManager({
    store,
    secrets,
    changed() {
      window.send({ type: 'account.changed' })
      statusChanged()
    },
  })
  const ai = createAiService(context)
  setModelAccess({ source: () => account.aiSource(), localEndpoint: () => ai.agentEndpoint() })

  return [
    { name: 'account', bridge: () => accountMethods(account) },
    ...modelParts(ai, context),
    codePart(context, ai),
  ]
}

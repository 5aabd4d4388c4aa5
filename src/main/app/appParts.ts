import { createAiService } from '../ai/createAiService.ts'
import { modelParts } from '../ai/modelParts.ts'
import { codePart } from '../code/codePart.ts'
import { councilPart } from '../council/councilPart.ts'
import { draftsPart } from '../drafts/draftsPart.ts'
import { deviceParts } from '../remote/deviceParts.ts'
import type { ServicePart } from '../services/ServicePart.ts'
import { updateParts } from '../updates/updateParts.ts'
import type { AppContext } from './AppContext.ts'

/**
 * The services that need the application around them. They are started with it, in this order, and stopped in the
 * opposite one; a service that needs the running engine waits for `services.start`, which starts nothing twice.
 */
export function createAppParts(context: AppContext): readonly ServicePart[] {
  const ai = createAiService(context)
  const { account, parts } = deviceParts(context, ai)
  context.services.setModelAccess({
    source: () => account.aiSource(),
    localEndpoint: () => ai.agentEndpoint(),
    localArrival: () => ai.arrival(),
    localTrouble: () => ai.trouble(),
  })
  return [
    ...modelParts(ai, context),
    ...parts,
    draftsPart(context),
    codePart(context, ai),
    councilPart(context, ai),
    ...updateParts(context),
  ]
}

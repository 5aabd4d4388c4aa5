import { connectionsPart } from './connectionsPart.ts'
import type { Core } from './createServices.ts'
import type { ServicePart } from './ServicePart.ts'

/**
 * The services that work on the engine, without a window. They start in this order once it runs, and stop in the
 * opposite one.
 */
export function createCoreParts(core: Core): readonly ServicePart[] {
  return [connectionsPart(core)]
}

import type { Core } from './createServices.ts'
import type { ServicePart } from './ServicePart.ts'

/**
 * The services that work on the engine, without a window. They start in this order once it runs, and stop in the
 * opposite one.
 */
export function createCoreParts(_core: Core): readonly ServicePart[] {
  return []
}

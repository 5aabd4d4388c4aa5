import type { CatalogEntry } from '../catalog/catalog.ts'
import { type LaunchPlan, launchPlan } from '../recommend/launchPlan.ts'
import { FALLBACK_ORDER, fasterThan } from '../runtime/backends.ts'
import type { RuntimeManager } from '../runtime/RuntimeManager.ts'
import type { InstalledRuntime } from '../runtime/RuntimeState.ts'
import type { HardwareInfo } from '../types/index.ts'

/** Tasks need long conversations: the tools alone fill most of a short one. */
const AGENT_CONTEXTS = [32_768, 24_576, 16_384]
/** A task's first request and its answer fill most of it. */
export const SHORTEST_FOR_TASKS = 8_192

/** The longest conversation that costs no speed, or else the shortest that a task can work in. */
export function agentLaunchPlan(
  { model, variant }: CatalogEntry,
  hardware: HardwareInfo,
  { backend }: Pick<InstalledRuntime, 'backend'>,
): LaunchPlan {
  const excluded = fasterThan(backend)
  const base = launchPlan(hardware, model, variant, { excluded })
  if (base.fit === 'no') return base
  const longer = AGENT_CONTEXTS.filter(
    context => context <= model.nativeContext && context > base.context,
  ).map(context => launchPlan(hardware, model, variant, { excluded, context }))
  return longer.find(({ fit }) => fit === base.fit) ?? longer.findLast(({ fit }) => fit !== 'no') ?? base
}

/** The best installed build for this computer that did not fail here, nor now. */
export function pickRuntime(
  runtimes: RuntimeManager,
  hardware: HardwareInfo,
  tried: readonly InstalledRuntime[] = [],
): InstalledRuntime | undefined {
  const best = runtimes.select(hardware).build?.backend
  const order = FALLBACK_ORDER.slice(best ? FALLBACK_ORDER.indexOf(best) : 0)
  const installed = runtimes
    .list()
    .filter(runtime => !runtimes.hasFailed(runtime) && !tried.includes(runtime))
  return order
    .map(backend => installed.find(runtime => runtime.backend === backend))
    .find(runtime => runtime !== undefined)
}

import type { CatalogEntry } from '../catalog/catalog.ts'
import { type LaunchPlan, launchPlan } from '../recommend/launchPlan.ts'
import { TASK_CONTEXTS } from '../recommend/recommend.ts'
import { FALLBACK_ORDER, fasterThan } from '../runtime/backends.ts'
import type { RuntimeManager } from '../runtime/RuntimeManager.ts'
import type { InstalledRuntime } from '../runtime/RuntimeState.ts'
import type { Backend, HardwareInfo } from '../types/index.ts'

/** A task's first request and its answer fill most of it. */
export const SHORTEST_FOR_TASKS = 8_192

/** The longest conversation that costs no speed, or else the shortest that a task can work in. */
export function agentLaunchPlan(
  { model, variant }: CatalogEntry,
  hardware: HardwareInfo,
  { backend }: Pick<Engine, 'backend'>,
): LaunchPlan {
  const excluded = fasterThan(backend)
  const base = launchPlan(hardware, model, variant, { excluded })
  if (base.fit === 'no') return base
  const longer = TASK_CONTEXTS.filter(
    context => context <= model.nativeContext && context > base.context,
  ).map(context => launchPlan(hardware, model, variant, { excluded, context }))
  return longer.find(({ fit }) => fit === base.fit) ?? longer.findLast(({ fit }) => fit !== 'no') ?? base
}

/** An installed build, and what it computes on: each of them can do without a graphics card. */
export interface Engine {
  readonly runtime: InstalledRuntime
  readonly backend: Backend
}

/** What can run a model here, the best first. A build for a card that has gone, or failed, still runs on the processor. */
export function enginesFor(runtimes: RuntimeManager, hardware: HardwareInfo): readonly Engine[] {
  const best = runtimes.select(hardware).build?.backend
  const order = FALLBACK_ORDER.slice(best ? FALLBACK_ORDER.indexOf(best) : 0)
  const installed = runtimes.list()
  const engines = order.flatMap(backend => {
    const runtime = installed.find(other => other.backend === backend && !runtimes.hasFailed(other))
    return runtime ? { runtime, backend } : []
  })
  const [other] = installed
  return other && !engines.some(({ backend }) => backend === 'cpu')
    ? [...engines, { runtime: other, backend: 'cpu' }]
    : engines
}

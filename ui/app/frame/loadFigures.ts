import type { PerfView } from '../../../src/shared/bridge/index.ts'
import type { Reading } from '../../kit/index.ts'

/** What the load display says and draws; loads are percentages. */
export interface LoadFigures {
  readonly cpu: Reading
  readonly gpu: Reading
  /** Tokens a second of all models together. */
  readonly rate: number
  readonly cpuLine: readonly Reading[]
  /** Empty without a graphics card. */
  readonly gpuLine: readonly Reading[]
}

/** The size of the graph in pixels. */
export const GRAPH_HEIGHT = 26
const GRAPH_WIDTH = 165

let shown = figuresOf(null)

/** The same object as long as it looks the same: drawing it costs more than all else that an idle page does. */
export function loadFigures(perf: PerfView | null): LoadFigures {
  const next = figuresOf(perf)
  const isSame =
    next.cpu === shown.cpu &&
    next.gpu === shown.gpu &&
    next.rate === shown.rate &&
    looksSame(shown.cpuLine, next.cpuLine) &&
    looksSame(shown.gpuLine, next.gpuLine)
  if (!isSame) shown = next
  return shown
}

function figuresOf(perf: PerfView | null): LoadFigures {
  const samples = perf?.samples ?? []
  const last = samples.at(-1)
  const hasGpu = samples.some(({ gpu }) => gpu !== null)
  return {
    cpu: last ? Math.round(last.cpu) : null,
    gpu: typeof last?.gpu === 'number' ? Math.round(last.gpu) : null,
    rate: (perf?.models ?? []).reduce((sum, { nowTps }) => sum + (nowTps ?? 0), 0),
    cpuLine: samples.map(({ cpu }) => inPixels(cpu)),
    gpuLine: hasGpu ? samples.map(({ gpu }) => inPixels(gpu)) : [],
  }
}

function inPixels(load: Reading): Reading {
  const pixel = 100 / (GRAPH_HEIGHT - 1)
  return load === null ? null : Math.floor(load / pixel) * pixel
}

/** Until the graph is full, level readings at its end only push the rest aside, soon by less than a pixel. */
function looksSame(drawn: readonly Reading[], line: readonly Reading[]): boolean {
  const level = drawn.at(-1)
  if (line.length < drawn.length) return false
  if (line.some((load, index) => load !== (index < drawn.length ? drawn[index] : level))) return false
  if (line.length === drawn.length) return true
  const lastBend = drawn.findLastIndex(load => load !== level) + 1
  return lastBend * (1 / (drawn.length - 1) - 1 / (line.length - 1)) * GRAPH_WIDTH < 1
}

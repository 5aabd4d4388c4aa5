import type { Backend, Fit } from '../../src/shared/bridge/index.ts'
import type { StatusInfo } from '../text/index.ts'

const FIT_LABELS: Readonly<Record<Fit, StatusInfo>> = {
  gpu: { label: 'Runs great here', tone: 'ok' },
  split: { label: 'Runs here, a bit slower', tone: 'attention', hollow: true },
  cpu: { label: 'Runs on the processor, slower', tone: 'idle' },
  no: { label: 'Too big for this computer', tone: 'danger', hollow: true },
}

/** Read after "on the" and "The". */
export const BACKEND_LABELS: Readonly<Record<Backend, string>> = {
  cuda: 'graphics card (NVIDIA)',
  vulkan: 'graphics card',
  metal: 'Apple GPU',
  cpu: 'processor',
}

const CAPABILITY_LABELS: ReadonlyMap<string, string> = new Map([
  ['chat', 'Chat'],
  ['reasoning', 'Reasoning'],
  ['code', 'Code'],
  ['multilingual', 'Languages'],
  ['tools', 'Tools'],
  ['long-context', 'Long docs'],
  ['agents', 'Agents'],
])

/** How well a model would run on this computer. */
export const fitLabel = (fit: Fit): StatusInfo => FIT_LABELS[fit]

/** A capability that came with a newer catalogue is shown as its own word. */
export const capabilityLabel = (capability: string): string => CAPABILITY_LABELS.get(capability) ?? capability

/** What a quantisation means to somebody who chooses a size. */
export function quantLabel(quant: string): string {
  const name = quant.toUpperCase()
  if (name.startsWith('Q8')) return 'Max quality'
  if (name.startsWith('Q6')) return 'High quality'
  if (name.startsWith('Q5')) return 'Better quality'
  return name === 'MXFP4' ? 'As released' : 'Standard'
}

/** A long folder path with only its first and its last three names. */
export function shortenPath(path: string): string {
  const separator = path.includes('\\') ? '\\' : '/'
  const names = path.split(separator).filter(Boolean)
  if (names.length <= 4) return path
  const start = path.startsWith(separator) ? separator : ''
  return start + [names[0], '…', ...names.slice(-3)].join(separator)
}

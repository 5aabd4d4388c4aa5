import type { AiStatus, ApiKeyStatus, NodeStatus } from '../../src/shared/bridge/index.ts'
import { whyNoModel } from '../models/modelOffer.ts'
import { withoutQuantisation } from '../models/withoutQuantisation.ts'
import { ADD_KEY, OWN_KEY_LABEL } from '../store/ownKey.ts'
import type { StatusInfo } from '../text/index.ts'

interface ModelSummary extends StatusInfo {
  /** It tells of the user's own key, not of a model on this computer. */
  readonly isAboutKey?: true
}

/**
 * How the model on this computer is doing, or what to do so that there is one. Where tasks go to Anthropic, a loaded
 * model must not look as if they stayed here, and nobody has to choose one.
 */
export function modelSummary(
  ai: AiStatus | null,
  node: NodeStatus | null,
  /** The user's own key, where tasks run on it. */
  ownKey: Pick<ApiKeyStatus, 'set' | 'problem'> | null = null,
): ModelSummary {
  const download = ai?.tasks.find(({ phase }) => phase === 'downloading')
  if (download) {
    const { bytes, total, error } = download
    const label = withoutQuantisation(download.label)
    if (error) return { label: `${label} waits for the connection`, tone: 'attention', lit: true }
    const percent = total > 0 ? Math.round((bytes / total) * 100) : 0
    return { label: `Downloading ${label} · ${percent}%`, tone: 'live', lit: true, pulse: true }
  }
  const { state, modelId } = ai?.server ?? {}
  const name = ai?.models.find(({ id }) => id === modelId)?.name ?? modelId
  if (name && state === 'starting') return { label: `Loading ${name}…`, tone: 'live', lit: true, pulse: true }
  if (ownKey?.set) return { label: OWN_KEY_LABEL, tone: 'ok', lit: true, isAboutKey: true }
  if (ownKey) {
    const label = ownKey.problem ? 'Your Anthropic key can’t be read now' : ADD_KEY
    return { label, tone: 'attention', lit: true, isAboutKey: true }
  }
  if (name && state === 'ready') {
    const shared = node?.state === 'connected' ? ', shared with your devices' : ''
    return { label: `${name} · on this computer${shared}`, tone: 'ok', lit: true }
  }
  if (ai && whyNoModel(ai)) return { label: ADD_KEY, tone: 'attention', lit: true, isAboutKey: true }
  return { label: invitation(ai?.installed.length ?? 0), tone: 'attention', lit: true }
}

function invitation(installed: number): string {
  if (installed === 0) return 'Choose a free model for this computer'
  const models = installed === 1 ? 'A model is' : `${installed} models are`
  return `${models} downloaded · load one to start`
}

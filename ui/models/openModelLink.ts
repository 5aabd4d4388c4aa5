import type { AiLink } from '../../src/shared/bridge/index.ts'

/** Opens a model's page in the user's browser. Where there is none, nothing opens. */
export function openModelLink(link: AiLink, modelId: string): void {
  velmora.openAiLink(link, modelId).catch(() => {})
}

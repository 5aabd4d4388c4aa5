import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

interface Build {
  readonly installed: boolean
  /** The data folder of a self-check, which touches nothing outside it. */
  readonly isolated?: string | undefined
}

/** Where models and the programs that run them are: large files, outside the folder of the user's data. */
export function resolveAiDir({ installed, isolated }: Build): string {
  const chosen = installed ? '' : process.env.VELMORA_AI_DIR?.trim()
  if (chosen) return resolve(chosen)
  return isolated ? join(isolated, 'ai') : join(localAppData(), 'Velmora', 'ai')
}

/** Where installers of Velmora wait. A development build has its own, so that it never installs one by chance. */
export function resolveUpdatesDir({ installed, isolated }: Build): string {
  if (installed) return join(localAppData(), 'Velmora', 'updates')
  const chosen = process.env.VELMORA_UPDATES_DIR?.trim()
  if (chosen) return resolve(chosen)
  return isolated ? join(isolated, 'updates') : join(localAppData(), 'Velmora', 'updates-dev')
}

function localAppData(): string {
  return process.env.LOCALAPPDATA?.trim() || join(homedir(), 'AppData', 'Local')
}

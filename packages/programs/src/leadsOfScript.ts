import { recordIn, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { Lead } from './Lead.ts'

/** It runs what the project's package.json says for each kind of file. */
export const STAGED = 'lint-staged'

/** What "npm run" and the like start for a name, by the text of a project's package.json. */
export function leadsOfScript(text: string, folder: string, name: string): readonly Lead[] {
  const manifest = parsed(text)
  const scripts = recordIn(manifest, 'scripts')
  const named = [`pre${name}`, name, `post${name}`].map(each => textIn(scripts, each)).filter(Boolean)
  const staged = name === STAGED ? Object.values(recordIn(manifest, STAGED)).flat() : []
  const commands = [...named, ...staged.filter(each => typeof each === 'string')]
  return [
    ...commands.map(command => ({ path: folder, kind: 'shell', text: command, top: folder }) as const),
    // Its settings are elsewhere.
    ...(name === STAGED && staged.length === 0 ? [{ path: folder, kind: 'installed' } as const] : []),
  ]
}

function parsed(text: string) {
  try {
    const content: unknown = JSON.parse(text)
    return isRecord(content) ? content : {}
  } catch {
    return {}
  }
}

import { recordIn, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { Lead } from './Lead.ts'

/** What "npm run" and the like start for a name, by the text of a project's package.json. */
export function leadsOfScript(text: string, folder: string, name: string): readonly Lead[] {
  const scripts = recordIn(parsed(text), 'scripts')
  return [`pre${name}`, name, `post${name}`]
    .map(each => textIn(scripts, each))
    .filter(Boolean)
    .map(script => ({ path: folder, kind: 'shell', text: script, top: folder }) as const)
}

function parsed(text: string) {
  try {
    const content: unknown = JSON.parse(text)
    return isRecord(content) ? content : {}
  } catch {
    return {}
  }
}

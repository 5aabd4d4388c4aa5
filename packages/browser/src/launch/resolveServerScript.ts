import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/** The automation server's script, found among the packages that are installed with this program. */
export function resolveServerScript(): string {
  const manifest = createRequire(import.meta.url).resolve('@playwright/mcp/package.json')
  return join(dirname(manifest), 'cli.js')
}

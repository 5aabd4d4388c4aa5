import { matchGlob } from '../policy/targets.ts'

/** A tool's name, or one with "*" and "?" in it. */
export const TOOL_GLOB = /^[A-Za-z0-9_*?-]{1,64}$/

/** Nothing can be said while no tools are there. */
export function matchesNoTool(pattern: string, toolNames: readonly string[]): boolean {
  return toolNames.length > 0 && !toolNames.some(tool => matchGlob(tool, pattern))
}

import { matchGlob } from '../policy/targets.ts'

/** A tool's name, or one with "*" and "?" in it. */
export const TOOL_GLOB = /^[A-Za-z0-9_*?-]{1,64}$/

/** Nothing can be said while no tools are there. */
export function matchesNoTool(pattern: string, toolNames: readonly string[]): boolean {
  return toolNames.length > 0 && !toolNames.some(tool => matchGlob(tool, pattern))
}

/** Whether it stands for nearly every tool, as "*" and "*_*" do. One that begins with a name is meant for a family. */
export function matchesMostTools(pattern: string, toolNames: readonly string[]): boolean {
  if (!/^[*?]/.test(pattern)) return false
  const matched = toolNames.filter(tool => matchGlob(tool, pattern))
  return !/[a-z0-9]/i.test(pattern) || matched.length > toolNames.length / 2
}

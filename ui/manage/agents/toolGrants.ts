import { matchGlob } from '@velmora/core/types'

/** With "*" for any run of characters and "?" for one; letter case doesn't count. */
export const matchesToolPattern = matchGlob

export function isPattern(grant: string): boolean {
  return /[*?]/.test(grant)
}

/**
 * The tool grants as they are saved: finishing a task always belongs to them, and handing work over exactly when
 * there is somebody to hand it to. Unchanged grants come out in their order, since another order is another version.
 */
export function savedTools(tools: readonly string[], delegates: boolean): readonly string[] {
  const grants = (name: string, list: readonly string[]) => list.some(each => matchesToolPattern(name, each))
  const finishing = grants('task_complete', tools) ? tools : [...tools, 'task_*']
  const others = finishing.filter(tool => tool !== 'agents_delegate')
  return delegates && !grants('agents_delegate', others) ? [...others, 'agents_delegate'] : others
}

import { hostOf } from '../policy/targets.ts'
import type { OpenedTarget } from '../types/approval.ts'

/** What an approval lets the agent do later, in a sentence; nothing where it opens nothing. */
export function openedBy(targets: readonly OpenedTarget[]): string | undefined {
  const paths = targets.filter(({ kind }) => kind === 'path')
  const sites = targets
    .filter(({ kind }) => kind === 'url' || kind === 'domain')
    .map(({ value }) => hostOf(value) ?? value)
  const programs = targets.filter(({ kind }) => kind === 'app').map(({ value }) => value)
  const uses = [
    ...counted(paths, 'folder', 'read everything in this folder', 'read everything in these # folders'),
    ...counted(paths, 'file', 'read this file', 'read these # files'),
    ...counted(paths, undefined, 'read what lies there, also everything in a folder', 'read what lies there'),
    ...(sites.length > 0 ? [`read, click and type on ${AND.format(new Set(sites))}`] : []),
    ...(programs.length > 0 ? [`look, click and type in ${AND.format(programs)}`] : []),
  ]
  if (uses.length === 0) return undefined
  return `Approving also lets Velmora ${AND.format(uses)} without asking, in this conversation.`
}

const AND = new Intl.ListFormat('en')

function counted(
  paths: readonly OpenedTarget[],
  wanted: OpenedTarget['is'],
  one: string,
  several: string,
): readonly string[] {
  const { length } = paths.filter(path => path.is === wanted)
  return length === 0 ? [] : [length === 1 ? one : several.replace('#', String(length))]
}

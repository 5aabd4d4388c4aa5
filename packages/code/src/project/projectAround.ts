import { basename } from 'node:path'
import type { ProjectAround } from '../types/index.ts'
import { lookAtProject } from './lookAtProject.ts'

/** The project in whose repository a folder lies, unless that leaves the folder out. */
export async function projectAround(folder: string): Promise<ProjectAround | null> {
  const { ok, out } = await lookAtProject(folder, ['rev-parse', '--show-toplevel'])
  const path = out.replace(/\r?\n$/, '')
  if (!ok || path === '') return null
  const { ok: isIgnored } = await lookAtProject(folder, ['check-ignore', '-q', '.'])
  if (isIgnored) return null
  const committed = await lookAtProject(folder, ['ls-tree', 'HEAD', './'])
  return { path, name: basename(path) || path, hasFiles: committed.ok && committed.out !== '' }
}

import { basename } from 'node:path'
import type { RecentFolder } from '../types/index.ts'
import { lookAtProject } from './lookAtProject.ts'

/** The project whose repository a folder belongs to, unless that leaves the folder out. */
export async function projectAround(folder: string): Promise<RecentFolder | null> {
  const { ok, out } = await lookAtProject(folder, ['rev-parse', '--show-toplevel'])
  const path = out.replace(/\r?\n$/, '')
  if (!ok || path === '') return null
  const { ok: isIgnored } = await lookAtProject(folder, ['check-ignore', '-q', '.'])
  return isIgnored ? null : { path, name: basename(path) || path }
}

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { lookAtProject } from '../project/lookAtProject.ts'
import type { FileList } from '../types/index.ts'
import { MAX_FILES, walk } from './walk.ts'

/** As many as fit into one command. */
const MAX_FOLDERS = 500

/** A project's files: all but what programs made, and of that what the user keeps in git, such as scripts in "bin". */
export async function projectFiles(root: string): Promise<FileList> {
  const { files, truncated, skipped } = await walk(root)
  if (skipped.length === 0 || truncated) return { files, truncated }
  const folders = skipped.slice(0, MAX_FOLDERS).map(folder => `:(literal)${folder}`)
  const { ok, out } = await lookAtProject(root, ['ls-files', '-z', '--', ...folders])
  const kept = ok ? out.split('\0').filter(path => path !== '' && existsSync(join(root, path))) : []
  if (kept.length === 0) return { files, truncated }
  const all = [...new Set([...files, ...kept])].sort()
  return { files: all.slice(0, MAX_FILES), truncated: all.length > MAX_FILES }
}

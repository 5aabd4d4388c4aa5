import { lstatSync } from 'node:fs'
import { systemPath } from '@velmora/ground'

/** Whether git may take a folder for a repository. Links aren't followed. */
export function isGitFolder(folder: string): boolean {
  return ['HEAD', 'objects', 'refs'].every(
    name => lstatSync(systemPath().join(folder, name), { throwIfNoEntry: false }) !== undefined,
  )
}

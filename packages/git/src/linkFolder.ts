import { lstatSync, readdirSync, rmSync, unlinkSync } from 'node:fs'
import { mkdtemp, readdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { systemPath } from '@velmora/ground'

const PREFIX = 'velmora-git-'

const made = new Set<string>()
let leftoversGone: Promise<void> | undefined

/** Makes an empty folder for links into a repository. It goes with this process, or when the next one needs some. */
export async function makeLinkFolder(): Promise<string> {
  leftoversGone ??= removeLeftovers()
  await leftoversGone
  const folder = await mkdtemp(systemPath().join(tmpdir(), `${PREFIX}${process.pid}-`))
  made.add(folder)
  return folder
}

/** Of processes that were ended before they could do it. */
async function removeLeftovers(): Promise<void> {
  process.once('exit', () => made.forEach(removeLinkFolder))
  for (const name of await readdir(tmpdir()).catch(() => [])) {
    const pid = name.startsWith(PREFIX) && Number.parseInt(name.slice(PREFIX.length), 10)
    const folder = systemPath().join(tmpdir(), name)
    if (pid && !isAlive(pid) && isOurs(folder)) removeLinkFolder(folder)
  }
}

/** Everybody on this computer can put something there with such a name, also a link to the user's own files. */
function isOurs(folder: string): boolean {
  const status = lstatSync(folder, { throwIfNoEntry: false })
  if (!status?.isDirectory()) return false
  // On Windows each user has a temporary folder of their own.
  const user = process.getuid?.()
  return user === undefined || (status.uid === user && (status.mode & WRITABLE_BY_OTHERS) === 0)
}

const WRITABLE_BY_OTHERS = 0o022

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM'
  }
}

/** Takes each link away by itself first, so that nothing can follow one and empty the repository. */
export function removeLinkFolder(folder: string): void {
  made.delete(folder)
  try {
    takeLinksAway(folder)
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // It may be gone already. Else the next process tries again.
  }
}

function takeLinksAway(folder: string): void {
  for (const name of readdirSync(folder)) {
    const place = systemPath().join(folder, name)
    const status = lstatSync(place)
    if (status.isSymbolicLink()) unlinkSync(place)
    else if (status.isDirectory()) takeLinksAway(place)
  }
}

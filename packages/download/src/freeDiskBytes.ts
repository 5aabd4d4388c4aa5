import { statfs } from 'node:fs/promises'

/** What the user may still write on the drive of a folder; nothing when the drive can't say. */
export async function freeDiskBytes(folder: string): Promise<number | undefined> {
  try {
    const { bavail, bsize } = await statfs(folder)
    return bavail * bsize
  } catch {
    return undefined
  }
}

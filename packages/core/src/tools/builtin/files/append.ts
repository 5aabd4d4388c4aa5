import { constants } from 'node:fs'
import { openItself } from './heldPath.ts'

/** When the disk is full a part may have been written, so the file gets its old length back. */
export async function append(path: string, content: Uint8Array): Promise<void> {
  const file = await openItself(path, constants.O_WRONLY | constants.O_APPEND)
  try {
    const { size } = await file.stat()
    await file.writeFile(content).catch(async error => {
      await file.truncate(size).catch(() => {})
      throw error
    })
  } finally {
    await file.close()
  }
}

import { open } from 'node:fs/promises'

/** When the disk is full a part may have been written, so the file gets its old length back. */
export async function append(path: string, content: string): Promise<void> {
  const file = await open(path, 'a')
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

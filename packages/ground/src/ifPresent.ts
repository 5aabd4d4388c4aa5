import { isRecord } from './json.ts'

/** What a question to the file system gives, or nothing when nothing is at that path. Any other error passes. */
export async function ifPresent<T>(ask: Promise<T>): Promise<T | undefined> {
  try {
    return await ask
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

/** Whether an error of the file system says that there is nothing at a path. */
export function isMissing(error: unknown): boolean {
  return isRecord(error) && error.code === 'ENOENT'
}

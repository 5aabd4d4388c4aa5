import { link, open, rename, rm, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { isRecord } from '@velmora/ground'
import { StoreError } from './StoreError.ts'

interface Move {
  readonly from: string
  readonly to: string
  readonly size: number
  /** Of this file, so far. */
  readonly onBytes?: (bytes: number) => void
  readonly signal?: AbortSignal | undefined
}

const BLOCK = 8 * 2 ** 20

/**
 * Puts a file to its new place too; the caller deletes the old one once it has noted the new one, so that a crash in
 * between loses nothing. Only a drive that knows no links has the file in one place at a time.
 */
export async function moveFile(move: Move): Promise<void> {
  const draft = `${move.to}.moving`
  if (!(await placeOnDrive(move, draft))) await copyFile(move, draft)
  move.onBytes?.(move.size)
}

/** Gives false when the new place is on another drive. */
async function placeOnDrive({ from, to }: Move, draft: string): Promise<boolean> {
  try {
    await rm(draft, { force: true })
    await link(from, draft)
    await rename(draft, to)
    // Where both names are the same file already, renaming does nothing.
    await rm(draft, { force: true })
    return true
  } catch (error) {
    if (isOtherDrive(error)) return false
  }
  try {
    await rename(from, to)
    return true
  } catch (error) {
    if (isOtherDrive(error)) return false
    throw error
  }
}

function isOtherDrive(error: unknown): boolean {
  return isRecord(error) && error.code === 'EXDEV'
}

async function copyFile({ from, to, size, onBytes, signal }: Move, draft: string): Promise<void> {
  try {
    await copyBlocks(from, draft, { signal, onBytes })
    const { size: copied } = await stat(draft)
    if (copied !== size)
      throw new StoreError(
        'integrity',
        `The copy of ${basename(from)} came out at ${copied} bytes instead of ${size}; the original is untouched.`,
      )
    await rename(draft, to)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}

async function copyBlocks(
  from: string,
  to: string,
  { signal, onBytes }: { signal: AbortSignal | undefined; onBytes: Move['onBytes'] },
): Promise<void> {
  const source = await open(from)
  try {
    const target = await open(to, 'w')
    try {
      const block = Buffer.allocUnsafe(BLOCK)
      let done = 0
      for (;;) {
        if (signal?.aborted) throw new StoreError('cancelled', 'Moving was stopped.')
        const { bytesRead } = await source.read(block, 0, BLOCK)
        if (bytesRead === 0) break
        await target.writeFile(block.subarray(0, bytesRead))
        done += bytesRead
        onBytes?.(done)
      }
      // The original goes next.
      await target.sync()
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
}

import type { Hash } from 'node:crypto'
import { open } from 'node:fs/promises'

const BLOCK = 4 * 2 ** 20

/** Feeds a whole file to the digest, reading each block while the one before is computed. */
export async function hashFileInto(path: string, hash: Hash, signal?: AbortSignal): Promise<void> {
  const file = await open(path)
  try {
    const blocks = [Buffer.allocUnsafe(BLOCK), Buffer.allocUnsafe(BLOCK)] as const
    let reading = file.read(blocks[0], 0, BLOCK)
    for (let turn = 1; ; turn++) {
      const { bytesRead, buffer } = await reading
      if (bytesRead === 0) return
      signal?.throwIfAborted()
      reading = file.read(turn % 2 === 0 ? blocks[0] : blocks[1], 0, BLOCK)
      hash.update(buffer.subarray(0, bytesRead))
    }
  } finally {
    await file.close()
  }
}

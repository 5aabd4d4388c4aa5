import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { hashFileInto } from '@velmora/download'
import { ifPresent } from '@velmora/ground'
import type { InstalledModel } from './InstalledModel.ts'

export interface ModelVerifyResult {
  readonly ok: boolean
  readonly reason?: string
  /** Whether the whole file was read. */
  readonly full: boolean
}

/** Compares the whole content of a file with its digest. */
export async function verifyFile(
  path: string,
  { sha256, sizeBytes }: Pick<InstalledModel, 'sha256' | 'sizeBytes'>,
  signal?: AbortSignal,
): Promise<ModelVerifyResult> {
  const found = await ifPresent(stat(path))
  if (!found) return { ok: false, reason: 'the file is missing', full: false }
  if (found.size !== sizeBytes)
    return { ok: false, reason: `the file has ${found.size} bytes, expected ${sizeBytes}`, full: false }
  const hash = createHash('sha256')
  try {
    await hashFileInto(path, hash, signal)
  } catch (error) {
    if (signal?.aborted) return { ok: false, reason: 'cancelled', full: false }
    throw error
  }
  const digest = hash.digest('hex')
  if (digest === sha256) return { ok: true, full: true }
  return { ok: false, reason: `sha256 mismatch (${digest.slice(0, 12)}…)`, full: true }
}

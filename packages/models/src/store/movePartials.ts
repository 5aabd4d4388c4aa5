import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileSize } from '@velmora/download'
import { moveFile } from './moveFile.ts'

const SUFFIXES = ['', '.json']

/** In a folder of the user's, other programs may download models, too. */
const OWN_PART = /^[0-9a-f]{64}\.gguf\.part$/

/** Takes unfinished downloads along as far as they can be; what stays is fetched again. */
export async function movePartials(folder: string, target: string, signal?: AbortSignal): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  for (const name of names.filter(name => OWN_PART.test(name))) {
    if (signal?.aborted) return
    const [from, to] = [join(folder, name), join(target, name)]
    if ((await fileSize(from)) === 0) continue
    try {
      for (const suffix of SUFFIXES)
        await moveFile({ from: from + suffix, to: to + suffix, size: await fileSize(from + suffix), signal })
      await remove(from)
    } catch {
      // It was no more than a head start, which stays where it was.
      await remove(to)
    }
  }
}

async function remove(part: string): Promise<void> {
  for (const suffix of SUFFIXES) await rm(part + suffix, { force: true })
}

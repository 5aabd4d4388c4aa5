import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileSize } from '@velmora/download'
import { moveFile } from './moveFile.ts'

/** Takes unfinished downloads along as far as they can be; what stays is fetched again. */
export async function movePartials(folder: string, target: string): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  for (const name of names.filter(name => name.endsWith('.gguf.part'))) {
    const part = join(folder, name)
    if ((await fileSize(part)) === 0) continue
    try {
      for (const suffix of ['', '.json'])
        await moveFile({
          from: part + suffix,
          to: join(target, name + suffix),
          size: await fileSize(part + suffix),
        })
      for (const suffix of ['', '.json']) await rm(part + suffix, { force: true })
    } catch {
      // It was no more than a head start.
    }
  }
}

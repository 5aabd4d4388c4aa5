import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { InvalidInput } from '@velmora/ground/validate'

/** Refuses a model whose file is gone, which llama.cpp would report in the words of a full memory. */
export async function needFile(path: string, name: string): Promise<void> {
  const isThere = await stat(path).then(
    found => found.isFile(),
    () => false,
  )
  if (isThere) return
  throw new InvalidInput(
    `The file of ${name} is missing from ${dirname(path)}. Plug its drive back in, or remove the model and download it again.`,
  )
}

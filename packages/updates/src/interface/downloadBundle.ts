import type { BundleFile, UiBundle } from './bundleManifest.ts'
import { matches, writeBundleFile } from './InterfaceStore.ts'

export type FetchFile = (address: string, signal: AbortSignal) => Promise<Response>

const AT_ONCE = 6

/** Fetches every file of a build into a folder, checked before it is written. The first failure ends it. */
export async function downloadBundle(
  { base, files }: UiBundle,
  folder: string,
  { fetch, signal }: { readonly fetch: FetchFile; readonly signal: AbortSignal },
): Promise<void> {
  const failure = new AbortController()
  const stop = AbortSignal.any([signal, failure.signal])
  const waiting = files.values()
  const work = async () => {
    for (const file of waiting) {
      stop.throwIfAborted()
      const content = await fetchChecked(file, await fetch(base + file.path, stop))
      await writeBundleFile(folder, file.path, content)
    }
  }
  const workers = Array.from({ length: AT_ONCE }, () =>
    work().catch(error => {
      failure.abort(error)
      throw error
    }),
  )
  // The folder is removed after a failure, so nobody may write into it any more.
  await Promise.allSettled(workers)
  stop.throwIfAborted()
}

async function fetchChecked(file: BundleFile, response: Response): Promise<Uint8Array> {
  const { path, size } = file
  if (!response.ok) throw new Error(`Downloading ${path} failed (${response.status}).`)
  const blocks: Uint8Array[] = []
  let length = 0
  for await (const block of response.body ?? []) {
    length += block.length
    // Whatever else the host sends is never held.
    if (length > size) break
    blocks.push(block)
  }
  if (length !== size) throw new Error(`${path} has the wrong size.`)
  const content = Buffer.concat(blocks)
  if (!matches(content, file)) throw new Error(`${path} does not match its signed checksum.`)
  return content
}

import { open, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { isRecord, renameWhenFree } from '@velmora/ground'

interface DownloadSidecar {
  readonly v: 1
  readonly url: string
  readonly sha256: string
  readonly size: number
}

const BATCH = 2 ** 20

/**
 * What has arrived of a file, beside the place where it will be: always its beginning. A sidecar says which file it
 * belongs to, so that a later run can go on.
 */
export class PartialFile {
  readonly path: string
  readonly #sidecarPath: string
  readonly #destination: string
  readonly #sidecar: DownloadSidecar

  constructor(destination: string, { url, sha256, size }: Omit<DownloadSidecar, 'v'>) {
    this.#destination = destination
    this.#sidecar = { v: 1, url, sha256, size }
    this.path = `${destination}.part`
    this.#sidecarPath = `${this.path}.json`
  }

  /** Keeps what an earlier run left of the same file, which begins so, from whatever address. Gives its size. */
  async prepare(begins: Uint8Array): Promise<number> {
    const left = await this.size()
    const keep =
      left > 0 && left <= this.#sidecar.size && (await this.#isOurs()) && (await this.#hasBegun(begins))
    if (left > 0 && !keep) await rm(this.path)
    await writeFile(this.#sidecarPath, JSON.stringify(this.#sidecar))
    return keep ? left : 0
  }

  async size(): Promise<number> {
    return fileSize(this.path)
  }

  async empty(): Promise<void> {
    await truncate(this.path)
  }

  /** Also the sidecar, since nothing of it can be used. */
  async discard(): Promise<void> {
    await Promise.all([rm(this.path, { force: true }), rm(this.#sidecarPath, { force: true })])
  }

  /** The whole file is here and was checked. */
  async accept(): Promise<void> {
    await renameWhenFree(this.path, this.#destination)
    await rm(this.#sidecarPath, { force: true })
  }

  /** Appends blocks, or begins anew with them. They are written together while the next ones arrive. */
  async write(from: 'start' | 'end', receive: (add: (block: Uint8Array) => Promise<void>) => Promise<void>) {
    const file = await open(this.path, from === 'start' ? 'w' : 'a')
    let waiting: Uint8Array[] = []
    let length = 0
    let writing: Promise<unknown> = Promise.resolve()
    const flush = async () => {
      await writing
      if (length === 0) return
      writing = file.writev(waiting)
      // Its failure is met at the next block.
      writing.catch(() => {})
      waiting = []
      length = 0
    }
    try {
      try {
        await receive(async block => {
          waiting.push(block)
          length += block.length
          if (length >= BATCH) await flush()
        })
      } finally {
        // What arrived before a connection broke needn't be fetched again.
        await flush()
        await writing
      }
      await file.sync()
    } finally {
      await file.close()
    }
  }

  async #hasBegun(begins: Uint8Array): Promise<boolean> {
    const file = await open(this.path)
    try {
      const { bytesRead, buffer } = await file.read(Buffer.alloc(begins.length), 0, begins.length, 0)
      return buffer.subarray(0, bytesRead).equals(begins.subarray(0, bytesRead))
    } finally {
      await file.close()
    }
  }

  async #isOurs(): Promise<boolean> {
    try {
      const note: unknown = JSON.parse(await readFile(this.#sidecarPath, 'utf8'))
      return isRecord(note) && note.sha256 === this.#sidecar.sha256 && note.size === this.#sidecar.size
    } catch {
      return false
    }
  }
}

/** Nothing there, or nothing that can be read, has no size. */
export async function fileSize(path: string): Promise<number> {
  try {
    return (await stat(path)).size
  } catch {
    return 0
  }
}

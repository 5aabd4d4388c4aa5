import { createHash, type Hash } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { sleep2 } from '@velmora/ground'
import { cancelled, DownloadError, interrupted, networkError } from './DownloadError.ts'
import { diskNeeded } from './diskNeeded.ts'
import { freeDiskBytes } from './freeDiskBytes.ts'
import { hashFileInto } from './hashFile.ts'
import { fileSize, PartialFile } from './PartialFile.ts'
import { type DownloadProgress, ProgressMeter } from './ProgressMeter.ts'
import { quickFetch } from './quickFetch.ts'
import {
  checkDownloadUrl,
  type DownloadFetch,
  type DownloadResponse,
  parseRetryAfter,
  requestFile,
} from './requestFile.ts'
import { StallGuard } from './StallGuard.ts'

export interface DownloaderOptions {
  /** How many attempts in a row may gain nothing before it gives up. */
  readonly retries: number
  readonly backoffMs: number
  readonly maxBackoffMs: number
  /** The longest silence of the server. */
  readonly stallMs: number
  /** After how much of it the user hears of it. */
  readonly quietMs: number
  readonly maxRetryAfterMs: number
  readonly userAgent: string
  readonly progressIntervalMs: number
  readonly fetch: DownloadFetch
  readonly statfs: (folder: string) => Promise<number | undefined>
}

export interface DownloadRequest {
  readonly url: string
  readonly dest: string
  /** Address, digest and size come from a source that is trusted; what the server sends is not. */
  readonly sha256: string
  readonly size: number
  /**
   * How such a file begins, with a character for each byte. What begins otherwise, such as a page of the network's own,
   * is no part of it.
   */
  readonly begins?: string | undefined
  readonly signal?: AbortSignal | undefined
  readonly onProgress?: ((progress: DownloadProgress) => void) | undefined
}

export interface DownloadResult {
  readonly path: string
  readonly sha256: string
  readonly size: number
  readonly resumedFrom: number
  /** None when the file was there already. */
  readonly attempts: number
  readonly ms: number
}

const DEFAULTS: DownloaderOptions = {
  retries: 6,
  backoffMs: 1_000,
  maxBackoffMs: 60_000,
  stallMs: 60_000,
  quietMs: 4_000,
  maxRetryAfterMs: 300_000,
  userAgent: 'Velmora-models/0.1',
  progressIntervalMs: 250,
  fetch: quickFetch,
  statfs: freeDiskBytes,
}
/** An attempt that gained this much counts as progress. */
const PROGRESS = 2 ** 20

/** One download while it runs. */
interface Job {
  readonly url: string
  readonly sha256: string
  readonly size: number
  readonly begins: Uint8Array
  readonly signal: AbortSignal
  readonly part: PartialFile
  readonly meter: ProgressMeter
}

/**
 * Fetches large files of known size and digest. It goes on after broken connections and restarts, and nothing that
 * fails its check ever stands at the destination. Each destination takes one download at a time.
 */
export class Downloader {
  readonly #options: DownloaderOptions

  constructor(options: Partial<DownloaderOptions> = {}) {
    this.#options = { ...DEFAULTS, ...options }
  }

  async download(request: DownloadRequest): Promise<DownloadResult> {
    const startedAt = Date.now()
    const { url, dest, size, signal = new AbortController().signal, onProgress } = request
    const sha256 = request.sha256.toLowerCase()
    checkDownloadUrl(url)
    if (!/^[0-9a-f]{64}$/.test(sha256)) throw new Error('sha256 must be 64 hex characters')
    if (!Number.isSafeInteger(size) || size <= 0) throw new Error('size must be a positive integer')
    const result = (resumedFrom: number, attempts: number) => {
      return { path: dest, sha256, size, resumedFrom, attempts, ms: Date.now() - startedAt }
    }
    try {
      signal.throwIfAborted()
      await mkdir(dirname(dest), { recursive: true })
      if (await isThere(dest, sha256, size, signal)) return result(size, 0)
      const part = new PartialFile(dest, { url, sha256, size })
      const begins = Buffer.from(request.begins ?? '', 'latin1')
      const resumedFrom = await part.prepare(begins)
      await this.#checkDisk(dirname(dest), size - resumedFrom)
      const everyMs = this.#options.progressIntervalMs
      const meter = new ProgressMeter({ total: size, resumedFrom, everyMs, report: onProgress })
      const attempts = await this.#persist({ url, sha256, size, begins, signal, part, meter })
      await part.accept()
      return result(resumedFrom, attempts)
    } catch (error) {
      // Whatever the cancelling broke, it was the caller's wish.
      throw signal.aborted ? cancelled() : error
    }
  }

  async #checkDisk(folder: string, remaining: number): Promise<void> {
    const free = await this.#options.statfs(folder)
    const need = diskNeeded(remaining)
    if (free === undefined || free >= need) return
    const [needed, left] = [need, free].map(bytes => (bytes / 2 ** 30).toFixed(1))
    throw new DownloadError(
      'insufficient_disk',
      `Not enough disk space: this download needs ${needed} GB free and ${left} GB is free.`,
    )
  }

  /** Tries until the file is complete, and gives the number of attempts. */
  async #persist(job: Job): Promise<number> {
    const { part, meter, signal } = job
    let failures = 0
    for (let attempt = 1; ; attempt++) {
      const before = await part.size()
      try {
        await this.#attempt(job)
        return attempt
      } catch (cause) {
        signal.throwIfAborted()
        const error = networkError(cause)
        if (error.code === 'integrity') await part.discard()
        if (!error.retryable) throw error
        const have = await part.size()
        failures = have - before >= PROGRESS ? 1 : failures + 1
        if (failures > this.#options.retries) throw error
        meter.wait(have, error)
        await sleep2(this.#pause(failures, error.retryAfterMs), signal)
      }
    }
  }

  /** Longer after each failure, and never the same for all who wait for a server. */
  #pause(failures: number, retryAfterMs: number | undefined): number {
    const { backoffMs, maxBackoffMs, maxRetryAfterMs } = this.#options
    const base = Math.min(maxBackoffMs, backoffMs * 2 ** (failures - 1))
    const wait = base * (0.5 + Math.random() / 2)
    return retryAfterMs === undefined ? wait : Math.min(maxRetryAfterMs, Math.max(retryAfterMs, wait))
  }

  async #attempt(job: Job): Promise<void> {
    const { url, size, signal, part, meter } = job
    const have = await part.size()
    const hash = createHash('sha256')
    if (have > 0) await hashFileInto(part.path, hash, signal)
    if (have === size) return check(job, hash, have)

    const { userAgent, stallMs, quietMs, fetch } = this.#options
    const headers = {
      'User-Agent': userAgent,
      'Accept-Encoding': 'identity',
      ...(have > 0 && { Range: `bytes=${have}-` }),
    }
    const guard = new StallGuard(signal, stallMs)
    // Far from any network, to find the server's address can take as long as the server may be silent.
    const quiet = setTimeout(() => meter.wait(have, interrupted('The server doesn’t answer.')), quietMs)
    try {
      const response = await requestFile({ url, headers, signal: guard.signal, fetch })
      clearTimeout(quiet)
      await this.#receive(job, response, { hash, have, guard })
    } catch (error) {
      throw guard.stalled ? interrupted('The download stalled.') : error
    } finally {
      clearTimeout(quiet)
      guard.release()
    }
  }

  async #receive(job: Job, response: DownloadResponse, { hash, have, guard }: Attempt): Promise<void> {
    const { part, size, begins, meter } = job
    const resumes = await this.#resumes(response, have, job)
    if (!response.body) throw interrupted('The server sent no body.')
    const { body } = response
    const digest = resumes ? hash : createHash('sha256')
    let count = resumes ? have : 0
    const blocks = blocksOf(body, begins, count)
    // Before what is here makes room for another beginning.
    const first = await blocks.next()
    meter.begin(count)
    await part.write(resumes ? 'end' : 'start', async add => {
      for (let next = first; !next.done; next = await blocks.next()) {
        const block = next.value
        guard.heard()
        count += block.length
        if (count > size) throw new DownloadError('integrity', 'The server sent more data than expected.')
        const added = add(block)
        digest.update(block)
        await added
        meter.advance(count)
      }
    })
    meter.report(count)
    if (count < size) throw interrupted('The connection closed before the download finished.')
    check(job, digest, count)
  }

  /** Whether the answer continues what is here, rather than sending all of it. */
  async #resumes(response: DownloadResponse, have: number, { part, size }: Job): Promise<boolean> {
    const { status, headers } = response
    if (status === 200) {
      const length = Number(headers.get('content-length') ?? size)
      if (length >= size || headers.get('content-encoding')) return false
      await response.body?.cancel()
      throw interrupted(OTHER_FILE)
    }
    if (status === 206) {
      const [, first] = /^bytes (\d+)-\d+\/(?:\d+|\*)$/.exec(headers.get('content-range') ?? '') ?? []
      if (first !== undefined && Number(first) === have) return true
    }
    await response.body?.cancel()
    if (status === 206) {
      if (have > 0) await part.empty()
      throw interrupted('The server resumed at the wrong offset; starting over.')
    }
    if (status === 416) {
      await rm(part.path, { force: true })
      throw interrupted('The server rejected the resume point; starting over.')
    }
    throw new DownloadError(`http_${status}`, `The download server answered ${status}.`, {
      retryable: status === 408 || status === 429 || status >= 500,
      retryAfterMs: parseRetryAfter(headers.get('retry-after')),
    })
  }
}

interface Attempt {
  /** Of what is here already. */
  readonly hash: Hash
  readonly have: number
  readonly guard: StallGuard
}

const OTHER_FILE =
  'Something else than the file arrived. If your network wants you to sign in, do that in your browser, then try again.'

/** What arrives from this place on, as long as it may belong to a file that begins so. */
async function* blocksOf(
  body: AsyncIterable<Uint8Array>,
  begins: Uint8Array,
  from: number,
): AsyncGenerator<Uint8Array> {
  let at = from
  for await (const block of body) {
    const wanted = begins.subarray(at, at + block.length)
    if (!wanted.every((byte, index) => byte === block[index])) throw interrupted(OTHER_FILE)
    at += block.length
    yield block
  }
}

function check({ sha256, size }: Job, hash: Hash, count: number): void {
  if (count !== size) throw new DownloadError('integrity', `The file has ${count} bytes, expected ${size}.`)
  const found = hash.digest('hex')
  if (found === sha256) return
  throw new DownloadError(
    'integrity',
    `The file failed verification (sha256 ${found.slice(0, 12)}…, expected ${sha256.slice(0, 12)}…). It was deleted.`,
  )
}

/** A file of the right size with other content makes room. */
async function isThere(path: string, sha256: string, size: number, signal: AbortSignal): Promise<boolean> {
  if ((await fileSize(path)) !== size) return false
  const hash = createHash('sha256')
  await hashFileInto(path, hash, signal)
  if (hash.digest('hex') === sha256) return true
  await rm(path)
  return false
}

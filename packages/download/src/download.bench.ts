import { execFileSync, spawn } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { median, type Report } from '../../../test/support/benchmark.ts'
import { Downloader } from './Downloader.ts'
import { hashFileInto } from './hashFile.ts'

const SIZE = 2 ** 30
const ROUNDS = 3

/** A host in a process of its own, so that sending takes nothing from receiving. */
const HOST = `
const { createReadStream, statSync } = require('node:fs')
const file = process.argv[1]
const host = require('node:http').createServer((_, response) => {
  response.writeHead(200, { 'content-length': statSync(file).size })
  createReadStream(file, { highWaterMark: 2 ** 20 }).pipe(response)
})
host.listen(0, '127.0.0.1', () => console.log(host.address().port))
`

/** The size of a small model, over a connection that is never the brake. */
export default async function bench(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'download-bench-'))
  const file = join(folder, 'model.gguf')
  await fill(file)
  const host = spawn(process.execPath, ['-e', HOST, file], { stdio: ['ignore', 'pipe', 'inherit'] })
  try {
    const [port] = await once(host.stdout, 'data')
    const url = `http://127.0.0.1:${String(port).trim()}/`
    const hash = createHash('sha256')
    await hashFileInto(file, hash)
    const sha256 = hash.digest('hex')

    const checking = await time(() => hashFileInto(file, createHash('sha256')))
    const system = await time(async () => void execFileSync('sha256sum', [file]))
    report({
      name: 'check a file of 1 GiB',
      value: `${Math.round(checking)} ms`,
      against: `at most 1.2 times sha256sum's ${Math.round(system)} ms`,
    })

    const dest = join(folder, 'arrived.gguf')
    const copying = await time(() => copy(url, dest), dest)
    const download = () => new Downloader().download({ url, dest, sha256, size: SIZE })
    const downloading = await time(download, dest)
    report({
      name: 'download 1 GiB from this computer, and check it',
      value: `${Math.round(downloading)} ms`,
      against: `at most twice curl's ${Math.round(copying)} ms for a plain copy`,
    })
  } finally {
    host.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function fill(path: string): Promise<void> {
  const file = await open(path, 'w')
  const block = randomBytes(2 ** 24)
  for (let written = 0; written < SIZE; written += block.length) await file.writeFile(block)
  await file.close()
}

/** Unchecked, but safe on the disk, as a download is. */
async function copy(url: string, to: string): Promise<void> {
  execFileSync('curl', ['--silent', '--output', to, url])
  const file = await open(to, 'r+')
  await file.sync()
  await file.close()
}

/** The median of some rounds, each of which begins without the file that it makes. */
async function time(work: () => Promise<unknown>, makes?: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    if (makes) await rm(makes, { force: true })
    const startedAt = performance.now()
    await work()
    times.push(performance.now() - startedAt)
  }
  return median(times)
}

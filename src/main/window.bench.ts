import { type ChildProcess, spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createClient, type XServer } from 'x11'
import { startDesktop } from '../../test/support/desktop.ts'

const ROUNDS = 7
const IDLE_MS = 5000
const MAIN = join(import.meta.dirname, '../../dist/main/main.js')

/** How soon the window is there, beside a browser window with nothing in it, and what it costs when nothing happens. */
export default async function bench(
  report: (line: { name: string; value: string; against: string }) => void,
): Promise<void> {
  const desktop = await startDesktop()
  const screen = await connect(desktop.display)
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const profile = join(desktop.home, 'bare')
  const bare = [
    `--user-data-dir=${profile}`,
    '--test-type',
    '--no-first-run',
    ...root,
    '--app=data:text/html,',
  ]
  const env = { ...desktop.env, VELMORA_USER_DATA: join(desktop.home, 'data'), VELMORA_ONBOARDING: 'done' }

  const time = async (program: string, args: readonly string[]): Promise<number> => {
    const start = performance.now()
    const child = spawn(program, args, { env, stdio: 'ignore' })
    await until(screen, pixel => pixel === WHITE)
    const taken = performance.now() - start
    if (program === process.execPath && idle === undefined) idle = await idleShare(child)
    const ended = new Promise(resolve => child.once('exit', resolve))
    child.kill()
    await ended
    await until(screen, pixel => pixel !== WHITE)
    return taken
  }
  let idle: number | undefined
  const own: number[] = []
  const others: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    others.push(await time('chromium', bare))
    own.push(await time(process.execPath, [MAIN]))
  }
  console.log(own, others)
  const [mine, other] = [median(own), median(others)]
  report({
    name: 'from start to a drawn window',
    value: `${mine.toFixed(0)} ms`,
    against: `${other.toFixed(0)} ms for an empty browser window: ${(mine / other).toFixed(2)} times (at most 1.3)`,
  })
  report({
    name: 'main process, idle',
    value: `${((idle ?? 0) * 100).toFixed(2)} %`,
    against: 'of a core (at most 1 %)',
  })
  screen.client.terminate()
  await desktop.stop()
}

const WHITE = 0xffffff

function connect(display: string): Promise<XServer> {
  return new Promise((resolve, reject) => {
    createClient({ display }, (error, server) => (error ? reject(error) : resolve(server)))
  })
}

/** Looks at the middle of the screen until it has the colour. */
async function until({ client, screen }: XServer, hasColour: (pixel: number) => boolean): Promise<void> {
  const zPixmap = 2
  for (;;) {
    const pixel = await new Promise<number>((resolve, reject) => {
      client.GetImage(zPixmap, screen[0].root, 800, 700, 1, 1, 0xffffff, (error, image) => {
        if (error) reject(error)
        else resolve(image.data.readUInt32LE(0) & 0xffffff)
        return true
      })
    })
    if (hasColour(pixel)) return
    await pause(2)
  }
}

/** The part of a core that the process itself uses, some time after its start. */
async function idleShare({ pid }: ChildProcess): Promise<number> {
  const ticks = (): number => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
      .replace(/^.*\) /, '')
      .split(' ')
    return Number(fields[11]) + Number(fields[12])
  }
  await pause(IDLE_MS)
  const before = ticks()
  await pause(IDLE_MS)
  return ((ticks() - before) * 10) / IDLE_MS
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}

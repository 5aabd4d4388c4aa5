import { readlinkSync } from 'node:fs'
import { readdir, readlink } from 'node:fs/promises'

const OUTPUTS = [1, 2]

/** By what Linux knows the outputs of a program that has just started; nothing elsewhere. */
export function outputsOf(pid: number): ReadonlySet<string> {
  if (process.platform !== 'linux') return new Set()
  try {
    return new Set(OUTPUTS.map(output => readlinkSync(`/proc/${pid}/fd/${output}`)))
  } catch {
    // It has ended already.
    return new Set()
  }
}

/** The processes that write to them, wherever they belong by now. */
export async function holdersOf(outputs: ReadonlySet<string>): Promise<readonly number[]> {
  if (outputs.size === 0) return []
  const pids = (await readdir('/proc').catch(() => [])).map(Number).filter(pid => pid > 1)
  const holding = pids.map(async pid => {
    const links = OUTPUTS.map(output => readlink(`/proc/${pid}/fd/${output}`).catch(() => ''))
    return (await Promise.all(links)).some(link => outputs.has(link)) ? [pid] : []
  })
  return (await Promise.all(holding)).flat()
}

import { readlink } from 'node:fs/promises'
import { isWindows, systemPath } from './operatingSystem.ts'

const MAX_LINKS = 40

/**
 * The network share that links on a path lead to, if they do. Windows signs the user in wherever it only looks at one,
 * so nothing may follow a link that a stranger has packed. Reading a link asks nobody.
 */
export async function shareBehind(path: string, links = 0): Promise<string | undefined> {
  if (!isWindows() || links > MAX_LINKS) return undefined
  if (/^[\\/]{2}/.test(path)) return path
  const { dirname, join, parse, relative, resolve } = systemPath()
  const { root } = parse(path)
  let place = root
  for (const name of path.slice(root.length).split(/[\\/]+/)) {
    place = join(place, name)
    const target = await readlink(place).catch(() => undefined)
    if (target !== undefined)
      return shareBehind(resolve(dirname(place), target, relative(place, path)), links + 1)
  }
  return undefined
}

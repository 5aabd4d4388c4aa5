import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { digestOf, ifPresent, sha256Hex, shareBehind, systemPath } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { AgentWrites } from './AgentWrites.ts'
import type { Lead, Leads } from './Lead.ts'
import { leadsOfJavaScript, leadsOfManifest } from './leadsOfJavaScript.ts'
import { leadsOfPython } from './leadsOfPython.ts'

/** A program with all that it plainly leads to, as it is now. */
export interface ProgramVersion {
  /** Another one as soon as one of its files has changed, or an agent has written beside them. */
  readonly digest: string
  readonly files: readonly string[]
}

/** More than anybody could have read. */
const MAX_FILES = 500
const MAX_BYTES = 4 * 1_048_576

/**
 * What an answer that lasts holds for. Nothing where a program may run something that can't be told from its files, so
 * that no answer to it can last.
 */
export async function versionOf(
  start: Leads,
  writes: Pick<AgentWrites, 'stampOf'>,
): Promise<ProgramVersion | undefined> {
  if (!start) return undefined
  const found = new Map<string, string>()
  const left = [...start]
  for (let lead = left.pop(); lead; lead = left.pop()) {
    const key = `${lead.kind} ${lead.path}`
    if (found.has(key)) continue
    const part = await partAt(lead)
    if (part === 'unclear' || found.size >= MAX_FILES) return undefined
    if (!part) continue
    found.set(key, part.digest)
    left.push(...part.leads)
  }
  const isFile = ({ kind, text }: Lead) => kind !== 'names' && text === undefined
  // A command that names a program which isn't there runs whatever comes there.
  if (start.some(isFile) && !start.some(lead => isFile(lead) && found.has(`${lead.kind} ${lead.path}`)))
    return undefined
  const parts = [...found].sort(([a], [b]) => (a < b ? -1 : 1))
  const files = parts.flatMap(([key]) => (key.startsWith('names ') ? [] : key.slice(key.indexOf(' ') + 1)))
  return { digest: digestOf([parts, writes.stampOf(files)]), files }
}

interface Part {
  readonly digest: string
  readonly leads: readonly Lead[]
}

/** Nothing where nothing is. */
async function partAt({ path, kind, text, top }: Lead): Promise<Part | 'unclear' | undefined> {
  if (text !== undefined) return read(text, kind, path, path)
  // Windows signs the user in wherever it only looks at a share.
  if ((await shareBehind(path)) !== undefined) return 'unclear'
  const status = await ifPresent(stat(path)).catch(error => {
    // Some names look into a file as if it were a folder.
    return isRecord(error) && error.code === 'ENOTDIR' ? undefined : 'unclear'
  })
  if (!status || status === 'unclear') return status
  if (kind === 'names') return { digest: digestOf(await modulesBeside(path)), leads: [] }
  if (status.isDirectory()) return undefined
  if (!status.isFile() || status.size > MAX_BYTES) return 'unclear'
  const real = await realpath(path)
  const folder = systemPath().dirname(real)
  const part = read(await readFile(real, 'utf8'), kind, folder, top ?? folder)
  return part === 'unclear' ? part : { ...part, digest: digestOf([real, part.digest]) }
}

function read(text: string, kind: Lead['kind'], folder: string, top: string): Part | 'unclear' {
  const leads = text.includes('\0') && kind !== 'whole' ? undefined : leadsIn(text, kind, folder, top)
  return leads ? { digest: sha256Hex(text), leads } : 'unclear'
}

function leadsIn(text: string, kind: Lead['kind'], folder: string, top: string): Leads {
  switch (kind) {
    case 'javascript':
      return leadsOfJavaScript(text, folder)
    case 'python':
      return leadsOfPython(text, folder, top)
    case 'manifest':
      return leadsOfManifest(text, folder)
    default:
      return []
  }
}

/** What Python could import from a folder. */
async function modulesBeside(folder: string): Promise<readonly string[]> {
  const { join } = systemPath()
  const entries = await readdir(folder, { withFileTypes: true })
  const names = entries.map(async entry => {
    if (/\.(?:pyc?|pyd|so)$/i.test(entry.name)) return entry.name
    const isPackage = !entry.isFile() && (await ifPresent(stat(join(folder, entry.name, '__init__.py'))))
    return isPackage ? entry.name : []
  })
  return (await Promise.all(names)).flat().sort()
}

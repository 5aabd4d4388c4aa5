import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { digestOf, ifPresent, sha256Hex, shareBehind, systemPath } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { Lead, Leads } from './Lead.ts'
import { leadsOfJavaScript, leadsOfManifest } from './leadsOfJavaScript.ts'
import { leadsOfPython } from './leadsOfPython.ts'
import { leadsOfScript } from './leadsOfScript.ts'
import { leadsOfShell } from './leadsOfShell.ts'

/** A program with all that it plainly leads to, as it is now. */
export interface ProgramVersion {
  /** Another one as soon as one of its files has changed. */
  readonly digest: string
  /** The digest of each. */
  readonly files: ReadonlyMap<string, string>
  /** Where they lie, with all links followed. */
  readonly folders: ReadonlySet<string>
  /** It uses something installed, which may look for more by itself. */
  readonly looksFurther: boolean
}

/** More than anybody could have read. */
const MAX_FILES = 500
/** Most names could stand for several files, of which one is there. */
const MAX_PLACES = 20 * MAX_FILES
const MAX_BYTES = 4 * 1_048_576
/** Of all texts together that are read for where they lead. */
const MAX_READ_CHARS = 2 * 1_048_576

/**
 * What an answer that lasts holds for. Nothing where a program may run something that can't be told from its files, so
 * that no answer to it can last.
 */
export async function versionOf(start: Leads): Promise<ProgramVersion | undefined> {
  if (!start) return undefined
  const found = new Map<string, string>()
  const files = new Map<string, string>()
  const folders = new Set<string>()
  const seen = new Set<string>()
  const left = [...start]
  let looksFurther = false
  let unread = MAX_READ_CHARS
  for (let lead = left.pop(); lead; lead = left.pop()) {
    const { kind, path, text } = lead
    looksFurther ||= kind === 'installed'
    const key = [kind, path, text, lead.self, lead.isGivenFiles].join('\n')
    if (seen.has(key)) continue
    seen.add(key)
    const part = await partAt(lead, unread)
    if (part === 'unclear' || found.size >= MAX_FILES || seen.size > MAX_PLACES) return undefined
    if (!part) continue
    unread -= part.read
    found.set(key, part.digest)
    if (isFile(lead)) files.set(path, part.digest)
    if (part.folder !== undefined) folders.add(part.folder)
    const { isGivenFiles } = lead
    left.push(...(isGivenFiles ? part.leads.map(each => ({ ...each, isGivenFiles })) : part.leads))
  }
  // A command that names a program which isn't there runs whatever comes there.
  const programs = start.filter(lead => isFile(lead) && lead.kind !== 'whole')
  if (programs.length > 0 && !programs.some(({ path }) => files.has(path))) return undefined
  const digest = digestOf([...found].sort(([a], [b]) => (a < b ? -1 : 1)))
  return { digest, files, folders, looksFurther }
}

function isFile({ kind, text }: Lead): boolean {
  return text === undefined && kind !== 'names' && kind !== 'installed'
}

interface Part {
  readonly digest: string
  /** Where links lead to the file. */
  readonly folder?: string
  /** How much was read for where it leads. */
  readonly read: number
  readonly leads: readonly Lead[]
}

/** Nothing where nothing is. */
async function partAt(lead: Lead, unread: number): Promise<Part | 'unclear' | undefined> {
  const { path, kind, text } = lead
  if (text !== undefined) return read(text, lead, path, unread)
  // Windows signs the user in wherever it only looks at a share.
  if ((await shareBehind(path)) !== undefined) return 'unclear'
  const status = await ifPresent(stat(path)).catch(error => {
    // Some names look into a file as if it were a folder.
    return isRecord(error) && error.code === 'ENOTDIR' ? undefined : 'unclear'
  })
  if (!status || status === 'unclear') return status
  if (kind === 'names') return { digest: digestOf(await modulesBeside(path)), read: 0, leads: [] }
  if (status.isDirectory()) return undefined
  const isLarge = status.size > MAX_BYTES
  if (!status.isFile() || (isLarge && !LEADS_NOWHERE.has(kind))) return 'unclear'
  const real = await realpath(path)
  const folder = systemPath().dirname(real)
  if (kind === 'data') return { digest: real, folder, read: 0, leads: [] }
  // Such as an installed program, which an update replaces.
  if (isLarge) return { digest: digestOf([real, status.size, status.mtimeMs]), folder, read: 0, leads: [] }
  const part = read(await readFile(real, 'utf8'), lead, folder, unread)
  return part === 'unclear' ? part : { ...part, folder, digest: digestOf([real, part.digest]) }
}

const LEADS_NOWHERE: ReadonlySet<Lead['kind']> = new Set(['whole', 'data', 'installed'])

function read(text: string, lead: Lead, folder: string, unread: number): Part | 'unclear' {
  const isWhole = LEADS_NOWHERE.has(lead.kind)
  if (!isWhole && text.length > unread) return 'unclear'
  const leads = isWhole ? [] : leadsIn(text, lead, folder)
  return leads ? { digest: sha256Hex(text), read: isWhole ? 0 : text.length, leads } : 'unclear'
}

function leadsIn(text: string, lead: Lead, folder: string): Leads {
  const { path, top = folder, self = path } = lead
  const kind = lead.kind === 'program' ? languageOf(text) : lead.kind
  if (text.includes('\0')) return undefined
  switch (kind) {
    case 'javascript':
      return leadsOfJavaScript(text, folder)
    case 'python':
      return leadsOfPython(text, folder, lead.kind === 'python' ? top : folder)
    case 'shell':
      return leadsOfShell(text, { self, cwd: top, isGivenFiles: lead.isGivenFiles })
    case 'scripts':
      return leadsOfScript(text, folder, self)
    case 'manifest':
      return leadsOfManifest(text, folder)
    default:
      return undefined
  }
}

/** By the first line of a program. Of one without any, the shell reads the rest. */
function languageOf(text: string): Lead['kind'] | undefined {
  const [, program] = /^#!\s*(?:\S*\/env\s+)?(?:\S*\/)?([a-z]+)[\d.]*(?:\s|$)/.exec(text) ?? []
  if (program === undefined) return text.startsWith('#!') ? undefined : 'shell'
  if (program === 'node') return 'javascript'
  if (program === 'python') return 'python'
  return /^(?:ba|da|k|z)?sh$/.test(program) ? 'shell' : undefined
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

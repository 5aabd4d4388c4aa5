import { readFile, realpath, stat } from 'node:fs/promises'
import { digestOf, sha256Hex, shareBehind, systemPath } from '@velmora/ground'
import { type Lead, UNCLEAR } from './Lead.ts'
import { leadsOfJavaScript, leadsOfManifest } from './leadsOfJavaScript.ts'
import { leadsOfPython } from './leadsOfPython.ts'
import { leadsOfScript } from './leadsOfScript.ts'
import { leadsOfShell } from './leadsOfShell.ts'
import { PythonFolders } from './PythonFolders.ts'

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
  /** And which may take plain texts for programs, too, as builders and test runners do. */
  readonly followsTexts: boolean
}

/** More than anybody could have read. */
const MAX_FILES = 500
/** Most names could stand for several files, of which one is there. */
const MAX_PLACES = 20 * MAX_FILES
const MAX_BYTES = 4 * 1_048_576
/** Of all texts together that are read for where they lead. */
const MAX_READ_CHARS = 2 * 1_048_576

/** What could be read of a program, and all that it plainly leads to. */
export interface ProgramReading extends ProgramVersion {
  /** Whether it may run something that can't be told from its files. Then no answer to it can last. */
  readonly isUnclear: boolean
}

/**
 * What an answer that lasts holds for. Nothing where a program may run something that can't be told from its files, so
 * that no answer to it can last.
 */
export async function versionOf(start: readonly Lead[]): Promise<ProgramVersion | undefined> {
  const { isUnclear, ...version } = await readProgram(start)
  return isUnclear ? undefined : version
}

/** Reads on where a part is unclear, so that a change of the others can still be named. */
export async function readProgram(start: readonly Lead[]): Promise<ProgramReading> {
  const found = new Map<string, string>()
  const files = new Map<string, string>()
  const folders = new Set<string>()
  const seen = new Set<string>()
  const left = [...start]
  let isUnclear = false
  let looksFurther = false
  let followsTexts = false
  const pythons = new PythonFolders()
  let unread = MAX_READ_CHARS
  for (let lead = left.pop(); lead; lead = left.pop()) {
    const { kind, path, text } = lead
    isUnclear ||= kind === 'unclear'
    looksFurther ||= kind === 'installed'
    followsTexts ||= kind === 'installed' && !lead.ignoresTexts
    const key = [kind, path, text, lead.self, lead.isGivenFiles].join('\n')
    if (seen.has(key)) continue
    seen.add(key)
    if (found.size >= MAX_FILES || seen.size > MAX_PLACES) {
      isUnclear = true
      break
    }
    const part = await partAt(lead, unread, pythons)
    if (!part) continue
    unread -= part.read
    if (part.digest !== undefined) found.set(key, part.digest)
    if (part.digest !== undefined && isFile(lead)) files.set(path, part.digest)
    if (part.folder !== undefined) folders.add(part.folder)
    const { isGivenFiles, python } = lead
    const passedOn = { ...(isGivenFiles && { isGivenFiles }), ...(python && { python }) }
    left.push(...part.leads.map(each => ({ ...each, ...passedOn })))
  }
  // A command that names a program which isn't there runs whatever comes there.
  const programs = start.filter(lead => isFile(lead) && lead.kind !== 'whole')
  isUnclear ||= programs.length > 0 && !programs.some(({ path }) => files.has(path))
  const digest = digestOf([...found].sort(([a], [b]) => (a < b ? -1 : 1)))
  return { digest, files, folders, looksFurther, followsTexts, isUnclear }
}

function isFile({ kind, text }: Lead): boolean {
  return text === undefined && !LOOKED_FOR.has(kind)
}

/** Other leads come of them. */
const LOOKED_FOR: ReadonlySet<Lead['kind']> = new Set(['beside', 'module', 'package', 'place', 'unclear'])

interface Part {
  /** Nothing where it couldn't be read. */
  readonly digest?: string
  /** Where links lead to the file. */
  readonly folder?: string
  /** How much was read for where it leads. */
  readonly read: number
  readonly leads: readonly Lead[]
}

const UNREADABLE: Part = { read: 0, leads: [UNCLEAR] }

/** Nothing where nothing is, or nothing that a program could open. */
async function partAt(lead: Lead, unread: number, pythons: PythonFolders): Promise<Part | undefined> {
  const { path, kind, text } = lead
  if (kind === 'unclear') return undefined
  if (text !== undefined) return read(text, lead, path, unread)
  // Windows signs the user in wherever it only looks at a share.
  if ((await shareBehind(path)) !== undefined) return UNREADABLE
  if (kind === 'place') return { folder: await realpath(path), read: 0, leads: [] }
  if (LOOKED_FOR.has(kind)) return { read: 0, leads: await pythons.leadsOf(lead) }
  const status = await stat(path).catch(() => undefined)
  if (!status || status.isDirectory()) return undefined
  if (!status.isFile()) return UNREADABLE
  const real = await realpath(path)
  const folder = systemPath().dirname(real)
  const leadsNowhere = LEADS_NOWHERE.has(kind)
  if (kind === 'data') return { digest: real, folder, read: 0, leads: [] }
  // Such as an installed program, which an update replaces.
  if (status.size > MAX_BYTES) {
    const digest = digestOf([real, status.size, status.mtimeMs])
    return { digest, folder, read: 0, leads: leadsNowhere ? [] : [UNCLEAR] }
  }
  const content = await readFile(real, 'utf8').catch(() => undefined)
  if (content === undefined) return undefined
  const part = read(content, lead, folder, unread)
  return { ...part, folder, digest: digestOf([real, part.digest]) }
}

const LEADS_NOWHERE: ReadonlySet<Lead['kind']> = new Set(['whole', 'data', 'installed'])

function read(text: string, lead: Lead, folder: string, unread: number): Part {
  const digest = sha256Hex(text)
  if (LEADS_NOWHERE.has(lead.kind)) return { digest, read: 0, leads: [] }
  if (text.length > unread) return { digest, read: 0, leads: [UNCLEAR] }
  return { digest, read: text.length, leads: leadsIn(text, lead, folder) }
}

function leadsIn(text: string, lead: Lead, folder: string): readonly Lead[] {
  const { path, top = folder, self = path } = lead
  const kind = lead.kind === 'program' ? languageOf(text) : lead.kind
  if (text.includes('\0')) return [UNCLEAR]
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
      return [UNCLEAR]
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

import { readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { type AgreedPrograms, type ForeignPrograms, gitLine } from '@velmora/git'
import { digestOf, isWithin, realpathEffective } from '@velmora/ground'
import { leadsOfCommand, type ProgramVersion, readProgram, startsPrograms } from '@velmora/programs'
import type { Lasting } from '../../../types/action.ts'
import type { ApprovalDetail } from '../../../types/approval.ts'
import { writtenSince } from '../../isAsPermitted.ts'
import { type Command, programKey } from './classifyCommand.ts'
import { gitEffect } from './gitEffect.ts'

interface Found {
  /** The program's own file. */
  readonly file: string
  /** With whom git talks. */
  readonly addresses: readonly string[]
  /** What git runs besides, of the project's and of the user's. */
  readonly programs?: ForeignPrograms
  readonly own?: ProgramVersion | 'unclear'
  /** Where git may bring files. */
  readonly changes?: string
}

type Writes = AgreedPrograms['writes']

/** What an answer to a command holds for. Of some commands of git only what the user reads of them. */
export async function lastingCommand(
  command: Command,
  found: Found,
  writes: Pick<Writes, 'concerning'>,
): Promise<Lasting | undefined> {
  const { program, args, cwd } = command
  const place = (await realpathEffective(cwd)) ?? cwd
  if (programKey(program) === 'git') return lastingGit(command, found, place, writes)
  const language = programKey(program) === 'node' ? 'javascript' : 'python'
  const { file } = found
  const leads = leadsOfCommand(language, args, cwd).map(lead => ({ ...lead, python: file }))
  if (leads.length === 0) return {}
  const read = await readProgram(leads)
  const own = await ownVersion(file)
  return {
    ...(read.isUnclear && { isUnclear: true }),
    version: digestOf([read.digest, own]),
    files: versionsOf([...read.files, ...own]),
    program: 'runs',
    ...reachOf([read], place, writes),
    starts: file,
  }
}

async function lastingGit(
  { args }: Command,
  { addresses, programs, own, changes }: Found,
  place: string,
  writes: Pick<Writes, 'concerning'>,
): Promise<Lasting | undefined> {
  const effect = gitEffect(gitLine(args))
  // What changes files and runs some could do anything.
  if (!effect || (programs && (!programs.lasts || effect === 'writes')) || own === 'unclear') return undefined
  if (changes !== undefined && (await startsPrograms(changes))) return undefined
  const program = programs ? 'runs' : effect === 'writes' ? 'writes' : undefined
  const read = [...(programs ? [programs] : []), ...(own ? [own] : [])]
  const parts = [...addresses, ...read.map(({ digest }) => digest)]
  return {
    ...(parts.length > 0 && {
      version: digestOf(parts),
      files: versionsOf(read.flatMap(({ files }) => [...files])),
    }),
    ...(program && { program }),
    ...reachOf(read, place, writes),
  }
}

/** Where programs that weren't read whole may look for more. */
function reachOf(
  programs: readonly ProgramVersion[],
  cwd: string,
  writes: Pick<Writes, 'concerning'>,
): Pick<Lasting, 'texts' | 'written'> {
  const written = programs.flatMap(each => [...writes.concerning(each, cwd)])
  const places = programs.flatMap(each => (each.followsTexts ? [cwd, ...each.folders] : []))
  const texts = [...new Set(places)].filter(
    place => !places.some(other => other !== place && isWithin(place, other)),
  )
  return {
    ...(texts.length > 0 && { texts }),
    ...(written.length > 0 && { written: Object.fromEntries(written) }),
  }
}

function versionsOf(files: Iterable<readonly [string, string]>): NonNullable<Lasting['files']> {
  return Object.fromEntries([...files].map(([file, digest]) => [file, digest.slice(0, 16)]))
}

/** More than anybody would read in a question. */
const MAX_NAMED = 50

/** What is other than when the user allowed the command, a line for each. Not always can that be told. */
export function changesSince(permitted: Lasting, now: Lasting | undefined): ApprovalDetail {
  const { files: before = {}, starts } = permitted
  const { files: after = before } = now ?? {}
  // Earlier versions kept less of an answer. Nothing has changed just because it isn't there.
  const isOlder = starts === undefined && now?.starts !== undefined
  const known = isOlder
    ? Object.keys(after).filter(name => name in before)
    : Object.keys({ ...before, ...after })
  const files = known.filter(name => before[name] !== after[name])
  const written = now && !isOlder ? writtenSince(permitted, now) : []
  const names = [...new Set([...files, ...written])].sort()
  const isElsewhere = now && !isOlder && now.starts !== starts
  const other = isElsewhere ? [`It would now be started with ${now.starts}, no longer with ${starts}`] : []
  const lines = [...other, ...names]
  if (isOlder && lines.length === 0)
    return { label: 'Note', value: 'Velmora was updated and asks once more.' }
  const more = lines.length > MAX_NAMED ? [`and ${lines.length - MAX_NAMED} more`] : []
  const value = [...lines.slice(0, MAX_NAMED), ...more].join('\n') || 'What it runs, or talks to'
  return { label: CHANGED, value }
}

export const CHANGED = 'Changed'

/** A program that the user's own account holds can be replaced like any file of theirs. */
async function ownVersion(file: string): Promise<readonly (readonly [string, string])[]> {
  // Velmora itself runs on its own, which each update replaces.
  if (file === process.execPath || !isWithin(file, homedir())) return []
  const { size, mtimeMs } = await stat(file)
  // Some only choose the real one, and are written anew without any change.
  const version = size > MAX_CHOOSER_BYTES ? [size, mtimeMs] : await readFile(file, 'utf8')
  return [[file, digestOf(version)]]
}

const MAX_CHOOSER_BYTES = 65_536

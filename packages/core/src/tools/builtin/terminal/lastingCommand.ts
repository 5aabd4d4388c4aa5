import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { type AgreedPrograms, type ForeignPrograms, gitLine } from '@velmora/git'
import { digestOf, isWithin, realpathEffective } from '@velmora/ground'
import { leadsOfCommand, type ProgramVersion, startsPrograms, versionOf } from '@velmora/programs'
import type { Lasting } from '../../../types/action.ts'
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

/** What an answer to a command can hold for. Nothing where it may run something that can't be told from its files. */
export async function lastingCommand(
  command: Command,
  { file, addresses, programs, own, changes }: Found,
  agreed: Pick<AgreedPrograms, 'versionOf' | 'writes'>,
): Promise<Lasting | undefined> {
  const { program, args, cwd } = command
  const place = (await realpathEffective(cwd)) ?? cwd
  if (programKey(program) === 'git') {
    const effect = gitEffect(gitLine(args))
    const brought = programs && agreed.versionOf(programs)
    // What changes files and runs some could do anything.
    if (!effect || (programs && (!brought || effect === 'writes')) || own === 'unclear') return undefined
    if (changes !== undefined && (await startsPrograms(changes))) return undefined
    const program = programs ? 'runs' : effect === 'writes' ? 'writes' : undefined
    const parts = [
      ...addresses,
      ...(brought ? [brought] : []),
      ...(own ? [own.digest, agreed.writes.stampOf(own, place)] : []),
    ]
    const files = new Map([...(programs?.files ?? []), ...(own?.files ?? [])])
    return {
      ...(parts.length > 0 && { version: digestOf(parts), files: versionsOf(files) }),
      ...(program && { program }),
    }
  }
  const leads = leadsOfCommand(programKey(program) === 'node' ? 'javascript' : 'python', args, cwd)
  if (leads?.length === 0) return {}
  const version = await versionOf(leads)
  if (!version) return undefined
  const parts = [version.digest, agreed.writes.stampOf(version, place), file, await ownVersion(file)]
  return { version: digestOf(parts), files: versionsOf(version.files), program: 'runs' }
}

/** More than anybody would read in a question. */
const MAX_NAMED = 50

function versionsOf(files: ProgramVersion['files']): NonNullable<Lasting['files']> {
  return Object.fromEntries(
    [...files].slice(0, MAX_NAMED).map(([file, digest]) => [file, digest.slice(0, 16)]),
  )
}

/** What is another file than when the user allowed the command, a line for each. Not always can that be told. */
export function changedSince({ files: before = {} }: Lasting, now: Lasting | undefined): string {
  const { files: after = before } = now ?? {}
  const names = [...new Set([...Object.keys(before), ...Object.keys(after)])].sort()
  return names.filter(name => before[name] !== after[name]).join('\n') || 'What it runs, or talks to'
}

/** A program that the user's own account holds can be replaced like any file of theirs. */
async function ownVersion(file: string): Promise<string> {
  if (!isWithin(file, homedir())) return ''
  const { size, mtimeMs } = await stat(file)
  return `${size} ${mtimeMs}`
}

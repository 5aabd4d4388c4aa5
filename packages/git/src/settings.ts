import type { BigIntStats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { ifPresent, readOrdinary, systemPath } from '@velmora/ground'
import { askGit } from './askGit.ts'
import type { GitRun } from './runGit.ts'

export interface GitSetting {
  /** As git spells it: in small letters, except for a middle part. */
  readonly name: string
  readonly value: string
}

export type Git = Pick<GitRun, 'file' | 'env'>

interface Kept {
  readonly stamp: string
  readonly settings: Promise<readonly GitSetting[] | undefined>
}

const MAX_KEPT = 1_000
const kept = new Map<string, Kept>()

/**
 * What a settings file holds, without the files that it includes; nothing when git can't read it. A file that hasn't
 * changed is read once.
 */
export async function settingsIn(file: string, git: Git): Promise<readonly GitSetting[] | undefined> {
  const status = await ifPresent(stat(file, { bigint: true }))
  if (!status) return []
  // A pipe would never end.
  if (!status.isFile()) return undefined
  const stamp = stampFrom(status)
  const known = kept.get(file)
  if (known?.stamp === stamp) return known.settings
  const settings = readSettings(file, git)
  if (kept.size >= MAX_KEPT) kept.clear()
  kept.set(file, { stamp, settings })
  // It may be readable the next time.
  if ((await settings) === undefined) kept.delete(file)
  return settings
}

/** Another one as soon as a file has changed; nothing when there is none. */
export async function stampOf(file: string): Promise<string | undefined> {
  const status = await ifPresent(stat(file, { bigint: true }))
  return status && stampFrom(status)
}

function stampFrom({ ino, size, mtimeNs, ctimeNs }: BigIntStats): string {
  return [ino, size, mtimeNs, ctimeNs].join()
}

async function readSettings(file: string, git: Git): Promise<readonly GitSetting[] | undefined> {
  const text = await readOrdinary(file).catch(() => undefined)
  return text && settingsInText(text.toString(), git)
}

/** The same of a text. Git reads it apart from any repository, so that none of the settings counts. */
export async function settingsInText(text: string, git: Git): Promise<readonly GitSetting[] | undefined> {
  const folder = systemPath().parse(process.execPath).root
  const { ok, out } = await askGit('settings in text', git, { folder, text })
  return ok ? out.split('\0').filter(Boolean).map(settingFrom) : undefined
}

/** From one of the entries that "git config --list -z" gives. */
export function settingFrom(entry: string): GitSetting {
  const end = entry.indexOf('\n')
  // A name alone stands for "true".
  return end < 0 ? { name: entry, value: 'true' } : { name: entry.slice(0, end), value: entry.slice(end + 1) }
}

/** As a command gives one behind "-c". */
export function settingGiven(given: string): GitSetting {
  const [spelt = '', ...parts] = given.split('=')
  const name = spelt.replace(/^[^.]*|[^.]*$/g, part => part.toLowerCase())
  return { name, value: parts.length > 0 ? parts.join('=') : 'true' }
}

/** The text of a settings file. A value can hold anything, also what looks like settings of its own. */
export function settingsText(settings: readonly GitSetting[]): string {
  return settings
    .map(({ name, value }) => {
      const [first, last] = [name.indexOf('.'), name.lastIndexOf('.')]
      const middle = first < last ? ` "${name.slice(first + 1, last).replace(/["\\]/g, '\\$&')}"` : ''
      return `[${name.slice(0, first)}${middle}]\n\t${name.slice(last + 1)} = "${escaped(value)}"\n`
    })
    .join('')
}

function escaped(value: string): string {
  return value.replace(/["\\]/g, '\\$&').replaceAll('\n', '\\n')
}

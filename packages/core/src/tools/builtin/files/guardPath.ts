import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { realpathEffective, shareBehind, systemPath } from '@velmora/ground'
import { isKept, OWN_DATA_KEPT, type OwnData } from '../../../policy/ownData.ts'
import type { Grants } from '../../../policy/rules.ts'
import { isPathWithin } from '../../../policy/targets.ts'
import { advised, asProblem, type Problem } from '../../problem.ts'
import { asOnDisk } from './asOnDisk.ts'
import type { GrantedPlaces } from './GrantedPlaces.ts'
import { isUnc, windowsPathRefusal } from './windowsPaths.ts'

export type GuardResult =
  | { readonly ok: true; readonly abs: string; readonly real: string }
  /** One sentence for the model. What the user may still allow is `askable`. */
  | ({ readonly ok: false; readonly askable?: boolean } & Problem)

/** A path that the guard has let through, and where links lead from it. */
export type Place = Pick<Extract<GuardResult, { readonly ok: true }>, 'abs' | 'real'>

/** What counts beside a task's grants. */
export interface PathRules {
  readonly ownData?: OwnData
  readonly places?: Pick<GrantedPlaces, 'firstOf'>
}

/**
 * The last check before a tool touches a path. It goes by the granted folders, without Velmora's own data in them,
 * and by where links really lead: `real` is that place, and `abs` the path as the disk has it.
 */
export async function guardPath(
  raw: unknown,
  grants: Pick<Grants, 'directories'>,
  { ownData, places }: PathRules = {},
): Promise<GuardResult> {
  if (typeof raw !== 'string' || !raw.trim()) return { ok: false, error: 'A path is required.' }
  const { directories } = grants
  const abs = safeResolve(raw)
  const unusual = windowsPathRefusal(raw, abs)
  if (unusual) return refused(unusual)
  if (isUnc(abs) && !directories.some(isUnc)) {
    const reason = 'network (UNC) paths are only allowed when a network directory is explicitly granted.'
    return askable(reason)
  }
  if (directories.length === 0) {
    return askable('no directory is granted to this task, so no file may be touched.')
  }
  const names = directories.map(entry => entry.normalize())
  if (!liesWithin(abs.normalize(), names)) {
    return askable(`"${abs}" is outside the folders this task may use.`)
  }

  if (!(await staysOffShares(abs, directories))) return refused(leadsOut(abs))
  const found = await asOnDisk(abs)
  const real = await realpathEffective(found)
  if (real === undefined) return refused(`"${abs}" could not be resolved on disk.`)
  const allowed = await Promise.all(directories.map(entry => placesOf(entry, places)))
  const liesIn = (when: 'now' | 'first') =>
    liesWithin(
      real,
      allowed.map(entry => entry[when]),
    )
  if (!liesIn('first')) return refused(liesIn('now') ? leadsElsewhere(abs, real) : leadsOut(abs))
  return ownData && isKept(real, ownData, directories)
    ? refused(OWN_DATA_KEPT)
    : { ok: true, abs: found, real }
}

/** Whether links on a path lead to no network share, or to one that was granted. */
async function staysOffShares(path: string, directories: readonly string[]): Promise<boolean> {
  const share = await shareBehind(path)
  if (share === undefined) return true
  const granted = await Promise.all(directories.map(entry => shareBehind(entry)))
  return liesWithin(
    share,
    granted.filter(entry => entry !== undefined),
  )
}

/** Where a granted entry leads, and where it led when it was first used. */
async function placesOf(entry: string, places: PathRules['places']) {
  const found = await asOnDisk(entry)
  const now = (await realpathEffective(found)) ?? entry
  if (!places) return { now, first: now }
  const isThere = (await realpath(found).catch(() => undefined)) !== undefined
  return { now, first: places.firstOf(entry, now, isThere) }
}

/** The same for a tool that changes a link itself, which has to stand in the granted folders, too. */
export async function guardEntry(
  raw: unknown,
  grants: Pick<Grants, 'directories'>,
  rules?: PathRules,
): Promise<GuardResult> {
  const target = await guardPath(raw, grants, rules)
  if (!target.ok) return target
  const { abs } = target
  const real = await realPlace(abs, true)
  const entries = await Promise.all(grants.directories.map(asOnDisk))
  const places = entries.flatMap(entry => [realPlace(entry, true), realpathEffective(entry)])
  const known = (await Promise.all(places)).filter(place => place !== undefined)
  return real !== undefined && liesWithin(real, known) ? { ok: true, abs, real } : refused(leadsOut(abs))
}

/** Where links lead from a path. For who changes links themselves, the last one stays. */
export async function realPlace(path: string, ofLinks: boolean): Promise<string | undefined> {
  if (!ofLinks) return realpathEffective(path)
  const { dirname, basename, join } = systemPath()
  const folder = await realpathEffective(dirname(path))
  return folder && join(folder, basename(path))
}

function leadsOut(path: string): string {
  return `"${path}" resolves through a link to a location outside the folders this task may use.`
}

/** Under its own name the user can be asked about it. */
function leadsElsewhere(path: string, place: string): Problem {
  const fact = `"${path}" leads elsewhere than when the user allowed it: to "${place}".`
  return advised(fact, 'Name that path if you need it.')
}

/** Models aren't told where the user's own folder is, and call it so. */
const HOME = /^(?:~|\$HOME|%USERPROFILE%)(?=$|[\\/])/i

/** A relative path counts from the user's own folder. Tools classify with this too, so policy and guard see one path. */
export function safeResolve(input: string): string {
  try {
    return systemPath().resolve(
      homedir(),
      input.replace(HOME, () => homedir()),
    )
  } catch {
    return input
  }
}

function refused(reason: string | Problem): Extract<GuardResult, { readonly ok: false }> {
  const { error, ...more } = asProblem(reason)
  return { ok: false, error: `Refused: ${error}`, ...more }
}

function askable(reason: string): GuardResult {
  return { ...refused(reason), askable: true }
}

/**
 * Grants take a backslash for a separator on every system, but outside Windows "/papers\notes" is a file beside
 * "/papers": the system's own rules have to agree.
 */
function liesWithin(path: string, entries: readonly string[]): boolean {
  const { relative, sep } = systemPath()
  return entries.some(entry => isPathWithin(path, entry) && !relative(entry, path).startsWith(`..${sep}`))
}

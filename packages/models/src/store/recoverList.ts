import type { Stats } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import type { JsonFile } from '@velmora/ground'
import { type InstalledList, type InstalledModel, keyOf } from './InstalledModel.ts'

interface Recovered {
  readonly models: InstalledModel[]
  /** Some entries had lost their file. */
  readonly dropped: boolean
  /** What was mended, in sentences for the log. */
  readonly repairs: readonly string[]
}

/** The list as far as its files are there. A drive that isn't plugged in keeps its models. */
export async function recoverList(list: JsonFile<InstalledList>, root: string): Promise<Recovered> {
  const repairs: string[] = []
  const { models: listed } = (await list.read()) ?? { models: [] }
  if (list.damaged)
    repairs.push(`installed.json was unreadable and was moved to ${basename(await list.setAside())}`)
  await removeDrafts(root)
  const files = await Promise.all(
    listed.map(async model => ({ model, found: await look(resolve(root, model.file)) })),
  )
  // A drive that is away may leave its empty folder behind.
  const open = new Set(files.filter(({ found }) => found).map(({ model }) => dirname(model.file)))
  const models: InstalledModel[] = []
  for (const { model, found } of files) {
    const problem = problemOf(model, found, open.has(dirname(model.file)))
    if (problem) repairs.push(`${keyOf(model)}: ${problem.text}`)
    if (!problem || problem.kept) models.push(model)
  }
  return { models, dropped: models.length < listed.length, repairs }
}

function problemOf({ file, sizeBytes }: InstalledModel, found: Stats | undefined, isFolderOpen: boolean) {
  if (found?.size === sizeBytes) return undefined
  if (found)
    return { text: `file has ${found.size} bytes, expected ${sizeBytes}; entry dropped`, kept: false }
  if (isAbsolute(file) && !isFolderOpen)
    return { text: `its folder ${dirname(file)} is not available; kept`, kept: true }
  return { text: 'file missing, entry dropped', kept: false }
}

/** A drive that fails has nothing to see either. */
async function look(path: string): Promise<Stats | undefined> {
  return stat(path).catch(() => undefined)
}

/** What a crash left of writing the list. */
async function removeDrafts(root: string): Promise<void> {
  const names = await readdir(root)
  const drafts = names.filter(name => name.startsWith('.installed.json.') && name.endsWith('.tmp'))
  await Promise.all(drafts.map(name => rm(join(root, name), { force: true })))
}

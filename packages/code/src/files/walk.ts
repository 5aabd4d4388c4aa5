import { type Dirent, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { TimeSlice } from '@velmora/ground'
import type { FileList } from '../types/index.ts'

export const MAX_FILES = 500_000
const MAX_DEPTH = 24

/** Folders that programs fill; nobody looks for their own text there. */
const IGNORED_DIRS: ReadonlySet<string> = new Set([
  ...['node_modules', '.git', 'dist', 'build', 'out', '.next', '.nuxt', '.svelte-kit', '__pycache__'],
  ...['.venv', 'venv', 'env', 'target', '.turbo', '.cache', 'coverage', '.idea', '.gradle', 'Pods'],
  ...['.parcel-cache', '.pytest_cache', '.mypy_cache', '.tox', 'bin', 'obj'],
])

const PLAIN_NAMES: ReadonlySet<string> = new Set(['bin', 'build', 'coverage', 'dist', 'env', 'out', 'target'])

interface Walked extends FileList {
  /** The folders that were left out although people also give such names to theirs. */
  readonly skipped: readonly string[]
}

/** Every file below a folder in text order, without following links, up to a limit. */
export async function walk(root: string): Promise<Walked> {
  const files: string[] = []
  const skipped: string[] = []
  const slice = new TimeSlice()

  const enter = async (folder: string, depth: number): Promise<void> => {
    if (depth > MAX_DEPTH || files.length >= MAX_FILES) return
    await slice.pause()
    for (const entry of entriesOf(join(root, folder))) {
      if (files.length >= MAX_FILES) return
      const path = folder === '' ? entry.name : `${folder}/${entry.name}`
      if (entry.isFile()) files.push(path)
      else if (!entry.isDirectory()) continue
      else if (!IGNORED_DIRS.has(entry.name)) await enter(path, depth + 1)
      else if (PLAIN_NAMES.has(entry.name)) skipped.push(path)
    }
  }

  await enter('', 0)
  return { files: files.sort(), truncated: files.length >= MAX_FILES, skipped }
}

/** One that can't be read holds nothing for us. */
function entriesOf(folder: string): readonly Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

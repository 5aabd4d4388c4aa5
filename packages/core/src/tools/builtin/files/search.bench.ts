import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { median, type Report } from '../../../../../../test/support/benchmark.ts'
import { globToFilenameRegExp } from './fileNamePattern.ts'
import { searchByName } from './searchByName.ts'

const FILES = 100_000
const FILES_PER_FOLDER = 100
const FOLDERS_PER_FOLDER = 10
const PATTERN = '*7-report-????7.md'

export default async function bench(report: Report) {
  const root = mkdtempSync(join(tmpdir(), 'search-bench-'))
  try {
    plant(root)
    const limits = { matches: FILES, visits: 2 * FILES, signal: new AbortController().signal }
    const search = async () =>
      (await searchByName(root, globToFilenameRegExp(PATTERN), limits)).matches.length
    const find = async () => execFileSync('find', [root, '-iname', PATTERN]).toString().split('\n').length - 1
    if ((await search()) !== (await find())) throw new Error('The search and find disagree.')

    const ours = await timeOf(search)
    const theirs = await timeOf(find)
    report({
      name: `search ${FILES} files by name`,
      value: `${ours.toFixed(0)} ms`,
      against: `at most 3 times what find takes (${theirs.toFixed(0)} ms): ${(ours / theirs).toFixed(1)} times`,
    })
  } finally {
    rmSync(root, { recursive: true, force: true })
  }
}

function plant(root: string): void {
  const folders = [root]
  for (let index = 0; index < FILES / FILES_PER_FOLDER; index++) {
    const folder = join(folders[Math.floor(index / FOLDERS_PER_FOLDER)] ?? root, `folder-${index}`)
    mkdirSync(folder)
    folders.push(folder)
    for (let file = 0; file < FILES_PER_FOLDER; file++) {
      writeFileSync(join(folder, `${file}-report-${10_000 + file * index}.md`), '')
    }
  }
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < 9; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return median(times)
}

import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { AgreedPrograms } from '@velmora/git'
import { median, type Report } from '../../../test/support/benchmark.ts'
import { CodeService } from './CodeService.ts'

const FOLDERS = 5_000
const FILES_IN_EACH = 20
const WORD = 'needle'

/** Opening a large project and looking through it, against git's own search. */
export default async function bench(report: Report): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const root = join(home, 'project')
  try {
    writeProject(root)
    const service = serviceIn(home, root)
    const open = async () => {
      await service.handle('openFolder', undefined)
      await Promise.all([
        service.handle('list', { dir: '' }),
        service.handle('files', undefined),
        service.handle('tasks', undefined),
      ])
    }
    const search = (query: string, regex: boolean) => service.handle('search', { query, regex })
    const grep = async (...args: string[]) =>
      execFileSync('git', ['grep', '-n', '-i', ...args], { cwd: root })

    report({
      name: 'Opening a project of 100,000 files',
      value: ms(await timeOf(open)),
      against: 'at most 300 ms',
    })
    const ours = await timeOf(() => search(WORD, false))
    const gits = await timeOf(() => grep(WORD))
    report({
      name: 'Searching it for a word',
      value: ms(ours),
      against: `at most 3 × git grep (${ms(gits)}): ${(ours / gits).toFixed(1)} ×`,
    })
    const ourPattern = await timeOf(() => search('need.e +her', true))
    const gitPattern = await timeOf(() => grep('-E', 'need.e +her'))
    report({
      name: 'Searching it for a pattern',
      value: ms(ourPattern),
      against: `at most 3 × git grep (${ms(gitPattern)}): ${(ourPattern / gitPattern).toFixed(1)} ×`,
    })
  } finally {
    rmSync(home, { recursive: true, force: true })
  }
}

function writeProject(root: string): void {
  for (let folder = 0; folder < FOLDERS; folder++) {
    const path = join(root, `part${folder % 40}`, `module${folder}`)
    mkdirSync(path, { recursive: true })
    for (let file = 0; file < FILES_IN_EACH; file++) {
      const lines = Array.from(
        { length: 20 },
        (_, line) => `export const value${line} = compute(${folder}, ${file}, ${line}) // one of many`,
      )
      if (folder % 100 === 0) lines.push(`// the ${WORD} here`)
      writeFileSync(join(path, `file${file}.ts`), lines.join('\n'))
    }
  }
  execFileSync('git', ['init', '-q'], { cwd: root })
  execFileSync('git', ['add', '-A'], { cwd: root })
}

function serviceIn(home: string, root: string): CodeService {
  return new CodeService({
    file: join(home, 'code.json'),
    projectsDir: join(home, 'projects'),
    agreed: new AgreedPrograms(),
    ai: {
      localEndpoints: () => [],
      status: () => {
        throw new Error('No model is needed here.')
      },
      load: async () => {},
      loadCompanion: async () => {},
    },
    anthropicKey: () => undefined,
    spent() {},
    mayAct: () => true,
    pickFolder: async () => root,
    reveal: async () => {},
    aiEvent() {},
    runEvent() {},
    log: { info() {} },
  })
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 5; round++) {
    const began = performance.now()
    await work()
    times.push(performance.now() - began)
  }
  return median(times)
}

function ms(value: number): string {
  return `${Math.round(value)} ms`
}

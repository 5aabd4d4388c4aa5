import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createForegroundSampler } from './createForegroundSampler.ts'
import { compilerPath, ensureHelperBuilt, HELPER_SOURCE } from './ensureHelperBuilt.ts'

let folder: string
let output: string
let source: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-build-'))
  output = join(folder, 'tools', 'Helper.exe')
  source = join(folder, 'Helper.cs')
  writeFileSync(source, 'one')
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  vi.stubEnv('WINDIR', folder)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/** Stands in for the compiler of Windows: counts its runs, and puts a program where it is told to. */
function installCompiler(
  script = 'echo x >> "$WINDIR/runs"; for a; do case $a in /out:*) echo > "$(echo "$a" | cut -c6-)";; esac; done',
) {
  mkdirSync(dirname(compilerPath()), { recursive: true })
  writeFileSync(compilerPath(), `#!/bin/sh\n${script}\n`)
  chmodSync(compilerPath(), 0o755)
}
const runs = (): number =>
  existsSync(join(folder, 'runs')) ? readFileSync(join(folder, 'runs'), 'utf8').split('\n').length - 1 : 0
const setTime = (file: string, seconds: number): void => utimesSync(file, seconds, seconds)

test('builds once for all who ask, and again only for another source', async () => {
  installCompiler()
  expect(await Promise.all([ensureHelperBuilt(output, source), ensureHelperBuilt(output, source)])).toEqual([
    output,
    output,
  ])
  expect(runs()).toBe(1)
  setTime(output, 1_000)
  setTime(source, 1_000)
  await ensureHelperBuilt(output, source)
  expect(runs()).toBe(1)
  setTime(source, 1_001)
  await ensureHelperBuilt(output, source)
  expect(runs()).toBe(2)
  // An installer may keep the times of its files.
  writeFileSync(source, 'two')
  setTime(source, 1_000)
  await ensureHelperBuilt(output, source)
  expect(runs()).toBe(3)
})

test('says why there is no helper', async () => {
  const missing = `The .NET Framework C# compiler was not found at ${compilerPath()}.`
  await expect(ensureHelperBuilt(output, source)).rejects.toThrow(missing)
  installCompiler('echo "Helper.cs(1): error"; exit 1')
  await expect(ensureHelperBuilt(output, source)).rejects.toThrow(
    'Building the desktop helper failed:\nHelper.cs(1): error',
  )
  installCompiler('echo warning')
  await expect(ensureHelperBuilt(output, source)).rejects.toThrow(
    'Building the desktop helper failed:\nwarning',
  )
  vi.restoreAllMocks()
  await expect(ensureHelperBuilt(output, source)).rejects.toThrow('The desktop helper is Windows-only.')
})

test('starts no helper for who has left while it was built', async () => {
  installCompiler()
  const sampler = createForegroundSampler(output)
  const sample = expect(sampler.sample()).rejects.toThrow('The sampler was closed.')
  await sampler.close()
  await sample
})

test('the source is plain ASCII: the compiler reads it in the code page of the computer', () => {
  expect(readFileSync(HELPER_SOURCE).every(byte => byte < 128)).toBe(true)
})

import { randomBytes } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { renameWhenFree } from '@velmora/ground'
import type { RunProgram } from '../hardware/execProbe.ts'
import type { RuntimeBuild } from '../types/index.ts'
import { checkServer } from './checkServer.ts'
import { RuntimeError } from './RuntimeError.ts'
import type { InstalledRuntime } from './RuntimeState.ts'
import { unpackServer } from './unpackServer.ts'

interface SetUp {
  /** Where the builds are. */
  readonly folder: string
  /** The release's tag. */
  readonly release: string
  readonly build: RuntimeBuild
  readonly archives: readonly string[]
  readonly run: RunProgram
  readonly platform: NodeJS.Platform
}

/** Unpacks a build and tries it. Only a server that runs here gets its final place. */
export async function setUpBuild(setUp: SetUp): Promise<InstalledRuntime> {
  const { folder, release, build, archives, run, platform } = setUp
  const { backend, id: buildId } = build
  const id = `${release}-${backend}`
  const scratch = join(folder, `.tmp-${id}-${randomBytes(4).toString('hex')}`)
  try {
    const program = platform === 'win32' ? 'llama-server.exe' : 'llama-server'
    const server = await unpackServer({ archives, scratch, program, tar: tarOf(platform), run })
    if (platform !== 'win32') await run('chmod', ['+x', server], 10_000)
    const check = await checkServer({ serverPath: server, backend, build: release, run })
    if (!check.ok) throw new RuntimeError('check_failed', check.reason ?? 'llama-server did not start.')
    const dir = join(folder, id)
    await rm(dir, { recursive: true, force: true })
    await renameWhenFree(dirname(server), dir)
    const now = new Date().toISOString()
    return {
      id,
      build: release,
      backend,
      buildId,
      dir,
      serverPath: join(dir, basename(server)),
      version: check.version,
      devices: check.devices,
      installedAt: now,
      checkedAt: now,
    }
  } finally {
    await rm(scratch, { recursive: true, force: true })
  }
}

/** Windows has its own, which also reads .zip files; another one on the search path may not. */
function tarOf(platform: NodeJS.Platform): string {
  if (platform !== 'win32') return 'tar'
  return join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe')
}

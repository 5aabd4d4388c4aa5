import { chmodSync, closeSync, mkdirSync, mkdtempSync, openSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { messageOf } from '@velmora/ground'
import type { Host } from '@velmora/platform'

/** Every file and folder that the application uses. */
export interface AppPaths {
  readonly userData: string
  readonly db: string
  readonly secrets: string
  readonly logs: string
  readonly browserProfile: string
  readonly browserOutput: string
  readonly toolsDir: string
  readonly earlierFiles: string
  readonly rendererDir: string
  readonly rendererIndex: string
  readonly indicatorHtml: string
  readonly bridgeScript: string
  readonly indicatorBridgeScript: string
}

/** The folder above the one that holds the main program's code. */
export const BUILD_DIR = dirname(dirname(fileURLToPath(import.meta.url)))

/** Chooses the user-data folder, makes it and points the shell at it; nothing may be written before. */
export function configureUserData(
  host: Pick<Host, 'defaultDataDir' | 'dataDir' | 'useDataDir'>,
  smoke: boolean,
): string {
  const chosen = process.env.VELMORA_USER_DATA?.trim()
  const dir = chosen
    ? resolve(chosen)
    : smoke
      ? mkdtempSync(join(tmpdir(), 'velmora-smoke-'))
      : host.defaultDataDir()
  makeFolder(dir)
  if (dir !== host.dataDir()) host.useDataDir(dir)
  return dir
}

/** Also makes the folders that the services write into. */
export function resolveAppPaths(userData: string): AppPaths {
  const rendererDir = join(BUILD_DIR, 'renderer')
  const paths: AppPaths = {
    userData,
    db: join(userData, 'velmora.db'),
    secrets: join(userData, 'secrets.json'),
    logs: join(userData, 'logs'),
    browserProfile: join(userData, 'browser-profile'),
    browserOutput: join(userData, 'browser-output'),
    toolsDir: join(userData, 'tools'),
    earlierFiles: join(userData, 'earlier-files'),
    rendererDir,
    rendererIndex: join(rendererDir, 'index.html'),
    indicatorHtml: join(rendererDir, 'indicator.html'),
    bridgeScript: join(BUILD_DIR, 'bridge', 'page.js'),
    indicatorBridgeScript: join(BUILD_DIR, 'bridge', 'indicator.js'),
  }
  for (const dir of [
    paths.logs,
    paths.browserProfile,
    paths.browserOutput,
    paths.toolsDir,
    paths.earlierFiles,
  ]) {
    makeFolder(dir)
    keepToUser(dir, 0o700)
  }
  // The data folder may have been there with other rights, and what a user shares in it stays shared.
  makeFile(paths.db)
  for (const file of [paths.db, `${paths.db}-wal`, `${paths.db}-shm`]) keepToUser(file, 0o600)
  return paths
}

/** The database would make it readable for everybody. Whoever opens it says why that fails. */
function makeFile(path: string): void {
  try {
    closeSync(openSync(path, 'a', 0o600))
  } catch {}
}

function keepToUser(path: string, permissions: number): void {
  try {
    chmodSync(path, permissions)
  } catch {
    // It isn't there, or its drive knows no permissions.
  }
}

/** Nobody else on this computer may look inside: the tasks' history holds what they read. */
function makeFolder(dir: string): void {
  try {
    mkdirSync(dir, { recursive: true, mode: 0o700 })
  } catch (error) {
    throw new Error(
      `Velmora cannot make the folder ${dir} (${messageOf(error)}). Let it write there, or name another data folder in VELMORA_USER_DATA.`,
      { cause: error },
    )
  }
}

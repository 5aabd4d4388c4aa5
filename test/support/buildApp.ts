import { cpSync, mkdirSync, mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { buildMain } from '../../scripts/buildMain.mjs'
import { removeFolder } from './removeFolder.ts'

const root = fileURLToPath(new URL('../..', import.meta.url))

export interface BuiltApp {
  /** For Node.js to run. */
  readonly program: string
  remove(): Promise<void>
}

/** Builds the application with another entry than its own, beside the interface as it is built already. */
export async function buildApp(entry: string): Promise<BuiltApp> {
  // Within reach of the installed packages.
  mkdirSync(join(root, '.setup'), { recursive: true })
  const folder = mkdtempSync(join(root, '.setup/app-'))
  for (const part of ['renderer', 'bridge'])
    cpSync(join(root, 'dist', part), join(folder, part), { recursive: true })
  await buildMain(join(root, entry), join(folder, 'main'))
  return { program: join(folder, 'main/main.js'), remove: () => removeFolder(folder) }
}

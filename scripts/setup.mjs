/**
 * Everything a fresh checkout needs before it can run: packages, system programs and the build. Each step looks
 * first whether there is anything to do, and says in one line what it does.
 */
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { root, say, stamped } from './commands.mjs'
import { preparePackages, runTool } from './packages.mjs'
import { isInstalled, preparePrograms } from './programs.mjs'
import { prepareWindows } from './wine.mjs'

export function prepare({ forTests = false, forPackages = forTests } = {}) {
  preparePackages()
  if (process.platform === 'linux') preparePrograms({ forTests, forPackages })
  if (forTests && isInstalled('wine')) prepareWindows()
  if (!buildCurrent()) {
    say('Building Velmora.')
    runTool('node', ['scripts/build.mjs'])
  }
}

function buildCurrent() {
  return existsSync(join(root, 'dist/main/main.js')) && stamped('build') === newestSource()
}

/** The newest change of anything that goes into the build. */
export function newestSource() {
  const isUnbuilt = /^node_modules$|\.(test|bench)\.tsx?$/
  let newest = 0
  const look = path => {
    const status = statSync(path)
    newest = Math.max(newest, status.mtimeMs)
    if (!status.isDirectory()) return
    for (const name of readdirSync(path)) if (!isUnbuilt.test(name)) look(join(path, name))
  }
  for (const path of [
    'packages',
    'src',
    'ui',
    'scripts/build.mjs',
    'scripts/buildMain.mjs',
    'package-lock.json',
  ])
    look(join(root, path))
  return String(newest)
}

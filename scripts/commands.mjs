/** What every script here is written with. */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs a program that everything after it needs. */
export function run(program, args, options = {}) {
  const { status, error } = spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options })
  if (error?.code === 'ENOENT') giveUp(`This computer lacks ${program}. Install it, then try again.`)
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

const NPM_PATIENCE_MS = 900_000

/** Runs npm. Rarely, that waits for ever for what it has received already; a second try soon has the rest. */
export function runNpm(program, args, options = {}) {
  try {
    run(program, args, { ...options, timeout: NPM_PATIENCE_MS, killSignal: 'SIGKILL' })
  } catch (error) {
    if (error.code !== 'ETIMEDOUT') throw error
    run(program, args, options)
  }
}

export function say(text) {
  console.log(`\u25b8 ${text}`)
}

/** Ends the command with what the user has to do first. */
export function giveUp(text) {
  console.error(text)
  process.exit(1)
}

/** What `stamp` has written under that name. */
export function stamped(name) {
  const file = join(root, '.setup', name)
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}

export function stamp(name, value) {
  mkdirSync(join(root, '.setup'), { recursive: true })
  writeFileSync(join(root, '.setup', name), value)
}

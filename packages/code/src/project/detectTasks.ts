import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, parseRecord } from '@velmora/ground/json'
import { MAX_READ } from '../files/text.ts'
import type { ProjectTask, TaskKind } from '../types/index.ts'

const MAX_TARGETS = 12

/** What can be run in a project, as far as its own files tell. */
export async function detectTasks(folder: string): Promise<readonly ProjectTask[]> {
  const has = (...names: readonly string[]) => names.some(name => existsSync(join(folder, name)))
  const read = (name: string) => readSmall(join(folder, name)).catch(() => '')

  const tasks: ProjectTask[] = []
  if (has('package.json')) tasks.push(...packageTasks(await read('package.json'), managerOf(has)))
  if (has('pyproject.toml', 'pytest.ini', 'setup.cfg', 'tests', 'requirements.txt')) {
    const add = taskAdder(tasks, 'Python')
    if (has('pytest.ini', 'tests', 'pyproject.toml'))
      add('py:pytest', 'test', 'pytest', 'python -m pytest -q')
    if (has('main.py')) add('py:main', 'run', 'main.py', 'python main.py')
    if (has('manage.py')) add('py:django', 'dev', 'Django server', 'python manage.py runserver')
  }
  if (has('Cargo.toml')) {
    const add = taskAdder(tasks, 'Rust')
    add('cargo:test', 'test', 'cargo test')
    add('cargo:run', 'run', 'cargo run')
    add('cargo:build', 'build', 'cargo build')
  }
  if (has('go.mod')) {
    const add = taskAdder(tasks, 'Go')
    add('go:test', 'test', 'go test', 'go test ./...')
    add('go:run', 'run', 'go run', 'go run .')
  }
  if (has('Makefile')) tasks.push(...makeTasks(await read('Makefile')))
  if (has('docker-compose.yml', 'compose.yaml', 'docker-compose.yaml'))
    taskAdder(tasks, 'Docker')('docker:up', 'dev', 'docker compose up')
  return tasks
}

/** In a project of somebody else's making, the name may lead to a device that never ends. */
async function readSmall(path: string): Promise<string> {
  const status = await stat(path)
  return status.isFile() && status.size <= MAX_READ ? readFile(path, 'utf8') : ''
}

function taskAdder(tasks: ProjectTask[], source: ProjectTask['source']) {
  return (id: string, kind: TaskKind, label: string, command = label) =>
    void tasks.push({ id, label, command, kind, source })
}

function managerOf(has: (...names: readonly string[]) => boolean): string {
  if (has('pnpm-lock.yaml')) return 'pnpm'
  if (has('yarn.lock')) return 'yarn'
  return has('bun.lockb', 'bun.lock') ? 'bun' : 'npm'
}

/** The first beginning that a script's name has says what it is for. */
const SCRIPT_KINDS: readonly (readonly [beginning: RegExp, kind: TaskKind])[] = [
  [/^test/, 'test'],
  [/^(?:dev|serve|watch)/, 'dev'],
  [/^(?:start|run)/, 'run'],
  [/^build/, 'build'],
  [/^(?:lint|format|check|typecheck)/, 'lint'],
]

function packageTasks(text: string, manager: string): ProjectTask[] {
  return Object.keys(scriptsIn(text)).map(name => ({
    id: `npm:${name}`,
    label: name,
    command:
      manager === 'npm' && name !== 'test' && name !== 'start' ? `npm run ${name}` : `${manager} ${name}`,
    kind: SCRIPT_KINDS.find(([beginning]) => beginning.test(name))?.[1] ?? 'script',
    source: 'package.json',
  }))
}

function scriptsIn(text: string): object {
  const scripts = parseRecord(text)?.scripts
  return isRecord(scripts) ? scripts : {}
}

function makeTasks(text: string): ProjectTask[] {
  return [...text.matchAll(/^([\w.-]+):(?!=)/gm)]
    .map(([, name = '']) => name)
    .filter(name => !name.startsWith('.'))
    .slice(0, MAX_TARGETS)
    .map(name => ({
      id: `make:${name}`,
      label: `make ${name}`,
      command: `make ${name}`,
      kind: name.includes('test') ? 'test' : name.includes('build') ? 'build' : 'script',
      source: 'Makefile',
    }))
}

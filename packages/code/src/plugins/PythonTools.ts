import { mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import {
  ChildProgram,
  messageOf,
  type ProgramStart,
  programOnPath,
  within,
  withProgramPath,
} from '@velmora/ground'
import type { CodePlugin, PluginCommand } from '../types/index.ts'

/** The plug-ins whose commands are modules of Python, each named like its own. */
const TOOLS: ReadonlySet<string> = new Set(['black', 'ruff'])

const LOOK_MS = 10_000

/**
 * Python takes a module that lies in its folder for the one that is meant, and another Python where a file there says so. So
 * its formatters work in an empty folder, on a file that is named by its whole path.
 */
export class PythonTools {
  readonly #folder: string
  readonly #found = new Set<string>()

  /** The folder is made when it is first needed. */
  constructor(folder: string) {
    this.#folder = folder
  }

  has({ id }: Pick<CodePlugin, 'id'>): boolean {
    return TOOLS.has(id)
  }

  /** What the user has to do before a formatter can work, if it is missing. Never fails. */
  async missing({ id, name, commands }: CodePlugin): Promise<string | undefined> {
    const python = await pythonFile()
    if (!python) return `${name} needs Python: install that first`
    const look = `import importlib.util, sys; sys.exit(importlib.util.find_spec("${id}") is None)`
    try {
      const start = await this.#start(python, ['-c', look])
      if (!this.#found.has(id) && !(await succeeds(start))) {
        const install = commands.find(command => command.id === 'install')
        return `Python has no ${name} yet: press “${install?.title}” under Plugins`
      }
    } catch (error) {
      return `${name} can’t start: ${messageOf(error)}`
    }
    this.#found.add(id)
    return undefined
  }

  /** What to start for one of these commands, and how the user reads it. */
  async programFor({ command }: PluginCommand, file: string | undefined) {
    const [, ...words] = command.split(' ')
    const args = words.map(word => (word === '"{file}"' && file !== undefined ? file : word))
    const { cwd, ...program } = await this.#start((await pythonFile()) ?? 'python', args)
    return { cwd, program, shown: file === undefined ? command : command.replace('{file}', () => file) }
  }

  async #start(file: string, args: readonly string[]) {
    return { file, args, cwd: await this.#emptyFolder(), env: await withProgramPath(process.env) }
  }

  /** Whatever somebody has put into it isn't Velmora's to delete. */
  async #emptyFolder(): Promise<string> {
    for (let count = 1; ; count++) {
      const folder = join(this.#folder, String(count))
      await mkdir(folder, { recursive: true })
      if ((await readdir(folder)).every(name => HARMLESS.test(name))) return folder
    }
  }
}

/** What Ruff keeps for the next time. */
const HARMLESS = /^\.ruff_cache$/

async function succeeds(start: ProgramStart): Promise<boolean> {
  const program = await ChildProgram.start(start)
  await within(program.exited, LOOK_MS)
  await program.end()
  return (await program.exited).code === 0
}

/** Many systems have Python only as `python3`. */
async function pythonFile(): Promise<string | undefined> {
  return (await programOnPath('python')) ?? programOnPath('python3')
}

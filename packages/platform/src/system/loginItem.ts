import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { LoginItem } from '../platform.ts'

export interface LoginOptions {
  readonly command: readonly string[]
  /** Environment variables by name. */
  readonly settings: () => Readonly<Record<string, string>>
  /** Where the desktop looks for what starts at login. */
  readonly folder: string
}

/** Starts the program at login through a file in the desktop's autostart folder. */
export function createLoginItem({ command, settings, folder }: LoginOptions): LoginItem {
  const file = (): string => join(folder, `${entryName(settings())}.desktop`)
  return {
    get() {
      const on = isOn(file())
      return { on, willStart: on }
    },
    set(on, args) {
      if (!on) return rmSync(file(), { force: true })
      mkdirSync(folder, { recursive: true })
      const variables = Object.entries(settings()).map(([name, value]) => `${name}=${value}`)
      const env = variables.length > 0 ? ['/usr/bin/env', ...variables] : []
      writeFileSync(file(), entry(command[0] ?? '', [...env, ...command, ...args]))
    },
  }
}

/** Each data folder has a Velmora of its own, which starts or doesn't start by itself. */
export function entryName({ VELMORA_USER_DATA: dataDir }: Readonly<Record<string, string>>): string {
  if (!dataDir) return 'velmora'
  return `velmora-${createHash('sha256').update(dataDir).digest('hex').slice(0, 12)}`
}

/** For systems where Velmora can't enter itself yet. */
export const noLoginItem: LoginItem = {
  get: () => ({ on: false, willStart: false }),
  set(on) {
    if (on) throw new Error('Velmora cannot start at login on this system yet.')
  },
}

/** A desktop's own settings turn an entry off by a line in it. */
function isOn(file: string): boolean {
  try {
    return !/^(Hidden=true|X-GNOME-Autostart-enabled=false)\s*$/m.test(readFileSync(file, 'utf8'))
  } catch {
    return false
  }
}

/** Without the program, as after its removal, a desktop passes over the entry. */
function entry(program: string, command: readonly string[]): string {
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Velmora',
    `TryExec=${program.replaceAll('\\', '\\\\')}`,
    `Exec=${command.map(quote).join(' ')}`,
  ]
  return `${lines.join('\n')}\n`
}

/** Quoted as an argument first, then as a text of the file, which takes each backslash as an escape again. */
function quote(argument: string): string {
  const quoted = `"${argument.replace(/["`$\\]/g, '\\$&')}"`
  return quoted.replaceAll('\\', '\\\\').replaceAll('%', '%%')
}

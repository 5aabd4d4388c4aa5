import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'
import { removeFolder } from './removeFolder.ts'

export interface Desktop {
  /** The environment for programs that shall run on this desktop, with a home folder of its own. */
  readonly env: NodeJS.ProcessEnv
  readonly display: string
  readonly home: string
  /** Starts a further program of the desktop; it ends with the desktop. */
  run(program: string, args?: readonly string[]): ChildProcess
  stop(): Promise<void>
}

/** A private desktop for tests: a screen, a window manager and a message bus, none shared with the machine. */
export async function startDesktop(options: { readonly screen?: string } = {}): Promise<Desktop> {
  const home = mkdtempSync(join(tmpdir(), 'velmora-desktop-'))
  const programs: ChildProcess[] = []
  const start = (
    program: string,
    args: readonly string[],
    env: NodeJS.ProcessEnv,
    stdio: 'ignore' | 'pipe',
  ) => {
    const child = spawn(program, args, { env, stdio: ['ignore', stdio, 'ignore'] })
    child.on('error', error => console.error(`${program} did not start: ${error.message}`))
    programs.push(child)
    return child
  }

  const clean: NodeJS.ProcessEnv = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: join(home, '.config'),
    XDG_DATA_HOME: join(home, '.local/share'),
    XDG_CACHE_HOME: join(home, '.cache'),
    XDG_RUNTIME_DIR: home,
    XDG_SESSION_TYPE: 'x11',
  }
  delete clean.WAYLAND_DISPLAY

  const screen = start(
    'Xvfb',
    ['-displayfd', '1', '-screen', '0', options.screen ?? '1600x1000x24', '-nolisten', 'tcp'],
    clean,
    'pipe',
  )
  const bus = start('dbus-daemon', ['--session', '--nofork', '--print-address=1'], clean, 'pipe')
  const [number, address] = await Promise.all([firstLine(screen), firstLine(bus)])
  const display = `:${number}`
  const env = { ...clean, DISPLAY: display, DBUS_SESSION_BUS_ADDRESS: address }
  start('openbox', [], env, 'ignore')

  return {
    env,
    display,
    home,
    run: (program, args = []) => start(program, args, env, 'ignore'),
    async stop() {
      for (const child of programs.reverse()) await end(child)
      await removeFolder(home)
    },
  }
}

async function firstLine(child: ChildProcess & { stdout: Readable | null }): Promise<string> {
  if (!child.stdout) throw new Error('The program has no output to read.')
  for await (const line of createInterface({ input: child.stdout })) return line
  throw new Error(`${child.spawnfile} ended before it said where it runs.`)
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = new Promise(resolve => child.once('exit', resolve))
  child.kill()
  const late = setTimeout(() => child.kill('SIGKILL'), 2000)
  await ended
  clearTimeout(late)
}

import { spawn } from 'node:child_process'
import { readlinkSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'

interface RunningBrowser {
  readonly program: string
  readonly profile: string
  /** Every start needs them, also one that only hands its address on. */
  readonly switches: readonly string[]
  readonly env: NodeJS.ProcessEnv
}

/** Asks a running browser for a window without browser controls. */
export async function openAppWindow(url: string, browser: RunningBrowser): Promise<void> {
  const args = [...browser.switches, `--app=${url}`]
  if (await handOver([browser.program, ...args], browser.profile)) return
  const { program, profile, env } = browser
  const start = spawn(program, [`--user-data-dir=${profile}`, ...args], { env, stdio: 'ignore' })
  await new Promise<void>((resolve, reject) => {
    start.once('error', reject)
    start.once('exit', () => resolve())
  })
}

/**
 * Gives the running browser the command line of a second start, in the way in which such a start hands it over
 * itself. That spares the start, a quarter of a second. False where the browser has no such socket.
 */
function handOver(command: readonly string[], profile: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(socketOf(profile))
    socket.setTimeout(1000, () => socket.destroy())
    socket.on('connect', () => socket.write(['START', profile, ...command].join('\0')))
    socket.on('data', answer => {
      resolve(answer.toString().startsWith('ACK'))
      socket.destroy()
    })
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}

function socketOf(profile: string): string {
  const link = join(profile, 'SingletonSocket')
  try {
    return readlinkSync(link)
  } catch {
    return link
  }
}

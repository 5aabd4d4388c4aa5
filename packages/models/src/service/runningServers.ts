import { readdir, readFile } from 'node:fs/promises'
import { isWindows } from '@velmora/ground'
import { execProbe } from '../hardware/execProbe.ts'

/** A program and its arguments, as the system tells them. */
export interface RunningServer {
  readonly pid: number
  readonly command: string
}

const TIMEOUT_MS = 10_000

/** Every llama-server on this computer, whoever started it. */
export async function runningServers(): Promise<readonly RunningServer[]> {
  const running = process.platform === 'linux' ? await fromKernel() : parse(await listed())
  return running.filter(({ command }) => /llama-server/i.test(command))
}

async function fromKernel(): Promise<readonly RunningServer[]> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name))
  return Promise.all(
    pids.map(async pid => {
      const command = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
      return { pid: Number(pid), command: command.replaceAll('\0', ' ') }
    }),
  )
}

async function listed(): Promise<string> {
  const [program, args] = isWindows()
    ? ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_LIST]]
    : ['ps', ['-axww', '-o', 'pid=,args=']]
  return (await execProbe(program, args, TIMEOUT_MS)).stdout
}

const WINDOWS_LIST = `Get-CimInstance Win32_Process -Filter "Name = 'llama-server.exe'" |
  ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }`

function parse(list: string): readonly RunningServer[] {
  return list.split(/\r?\n/).flatMap(line => {
    const [, pid, command = ''] = /^\s*(\d+)\s+(.*)$/.exec(line) ?? []
    return pid ? [{ pid: Number(pid), command }] : []
  })
}

import { availableParallelism, cpus, homedir, arch as systemArch, totalmem } from 'node:os'
import { freeDiskBytes } from '@velmora/download'
import type { GpuInfo, HardwareInfo, Os } from '../types/index.ts'
import { execProbe, type RunProgram } from './execProbe.ts'
import { parseNvidiaSmi, parseWindowsGpus } from './graphicsCards.ts'
import { linuxCards } from './linuxCards.ts'

interface Options {
  readonly run?: RunProgram
  readonly timeoutMs?: number
  readonly platform?: string
  readonly arch?: string
  /** On the drive whose free space counts. */
  readonly folder?: string
  /** The kernel's list of graphics cards. */
  readonly cards?: string
}

/** Reads what this computer has. What can't be read stays open and leaves a note. */
export async function detectHardware(options: Options = {}): Promise<HardwareInfo> {
  const { run = execProbe, timeoutMs = 8_000, folder = homedir(), cards } = options
  const { platform = process.platform, arch = systemArch() } = options
  const os = mapOs(platform)
  const notes: string[] = []
  if (arch !== 'x64' && arch !== 'arm64') notes.push(`unusual architecture ${arch}, reported as x64`)
  if (os !== 'windows') notes.push(`hardware detection on ${platform} is best effort and unverified`)

  const [nvidia, adapters, free] = await Promise.all([
    nvidiaCards(run, os, timeoutMs),
    adaptersOf[os](run, timeoutMs, cards),
    freeDiskBytes(folder),
  ])
  notes.push(...nvidia.notes, ...adapters.notes)
  const others = adapters.gpus.filter(({ vendor }) => nvidia.gpus.length === 0 || vendor !== 'nvidia')
  const gpus = [...nvidia.gpus, ...others]
  if (os === 'macos') {
    if (arch === 'arm64') gpus.push({ name: 'Apple GPU', vendor: 'apple', vramBytes: null })
    notes.push('Apple silicon shares system memory with the GPU; graphics memory left unknown')
  }
  if (free === undefined) notes.push('free disk space unknown')

  const processors = cpus()
  return {
    os,
    arch: arch === 'arm64' ? 'arm64' : 'x64',
    cpu: processors[0]?.model.trim() || 'Unknown processor',
    cores: processors.length || availableParallelism() || 1,
    ramBytes: totalmem(),
    gpus,
    verified: os === 'windows',
    notes,
    ...(free !== undefined && { freeDiskBytes: free }),
  }
}

function mapOs(platform: string): Os {
  if (platform === 'win32') return 'windows'
  return platform === 'darwin' ? 'macos' : 'linux'
}

interface Found {
  readonly gpus: readonly GpuInfo[]
  readonly notes: readonly string[]
}

/** The name of NVIDIA's own tool, which is on the search path of a computer with its driver. */
export function nvidiaSmi(os = mapOs(process.platform)): string {
  return os === 'windows' ? 'nvidia-smi.exe' : 'nvidia-smi'
}

async function nvidiaCards(run: RunProgram, os: Os, timeoutMs: number): Promise<Found> {
  const query = ['--query-gpu=name,memory.total,driver_version', '--format=csv,noheader,nounits']
  const { ok, stdout, error = 'failed' } = await run(nvidiaSmi(os), query, timeoutMs)
  if (!ok) return { gpus: [], notes: [`nvidia-smi not available (${error})`] }
  const gpus = parseNvidiaSmi(stdout)
  return { gpus, notes: [`nvidia-smi: ${gpus.length} GPU(s)`] }
}

async function windowsAdapters(run: RunProgram, timeoutMs: number): Promise<Found> {
  const args = ['-NoProfile', '-NonInteractive', '-Command', ADAPTER_PROBE]
  const { ok, stdout, error = 'error' } = await run('powershell.exe', args, timeoutMs * 2)
  if (!ok) return { gpus: [], notes: [`display adapter probe failed (${error})`] }
  return noted(parseWindowsGpus(stdout.trim()))
}

function noted(gpus: readonly GpuInfo[]): Found {
  const names = gpus.map(({ name }) => name).join(', ')
  return { gpus, notes: [`display adapters: ${names || 'none'}`] }
}

/** All cards that the system itself lists. */
const adaptersOf: Readonly<
  Record<Os, (run: RunProgram, timeoutMs: number, list?: string) => Promise<Found>>
> = {
  windows: windowsAdapters,
  linux: async (...args) => noted(await linuxCards(...args)),
  macos: async () => ({ gpus: [], notes: [] }),
}

/** Only the registry knows the memory of a card with more than 4 GB; only the management class, which are there. */
const ADAPTER_PROBE = `
$ErrorActionPreference = 'SilentlyContinue'
$class = 'HKLM:\\SYSTEM\\CurrentControlSet\\Control\\Class\\{4d36e968-e325-11ce-bfc1-08002be10318}'
$reg = @(Get-ChildItem $class | ForEach-Object {
  $p = Get-ItemProperty $_.PSPath
  if ($p.DriverDesc) {
    [pscustomobject]@{
      name = [string]$p.DriverDesc
      qw = $p.'HardwareInformation.qwMemorySize'
      mem = $p.'HardwareInformation.MemorySize'
      dev = [string]$p.MatchingDeviceId
      ver = [string]$p.DriverVersion
    }
  }
})
$cim = @(Get-CimInstance Win32_VideoController | ForEach-Object {
  [pscustomobject]@{ name = [string]$_.Name; pnp = [string]$_.PNPDeviceID; ver = [string]$_.DriverVersion }
})
[pscustomobject]@{ reg = $reg; cim = $cim } | ConvertTo-Json -Depth 4 -Compress
`

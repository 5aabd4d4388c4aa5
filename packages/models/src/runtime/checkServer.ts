import type { RunProgram } from '../hardware/execProbe.ts'
import type { Backend } from '../types/index.ts'

/** What llama-server says of itself. */
export interface RuntimeCheck {
  readonly ok: boolean
  readonly version: string | null
  readonly devices: readonly string[]
  /** Why it can't be used. */
  readonly reason?: string
}

interface Program {
  readonly serverPath: string
  readonly backend: Backend
  /** The tag of the release that it must come from. */
  readonly build: string
  readonly run: RunProgram
}

const TIMEOUT_MS = 30_000
/** What a build must see to be of use; the processor is always there. */
const BACKEND_DEVICE: Readonly<Partial<Record<Backend, { readonly name: string; readonly line: RegExp }>>> = {
  cuda: { name: 'CUDA', line: /^CUDA\d/ },
  vulkan: { name: 'Vulkan', line: /^Vulkan\d/ },
  metal: { name: 'Metal', line: /^(?:Metal|MTL)\d/ },
}

/** Proves that a server program runs here, is the right one, and finds what it computes on. */
export async function checkServer({ serverPath, backend, build, run }: Program): Promise<RuntimeCheck> {
  const about = await run(serverPath, ['--version'], TIMEOUT_MS)
  const found = parseVersion(`${about.stdout}\n${about.stderr}`)
  const failed = (reason: string, devices: readonly string[] = []) => {
    return { ok: false, version: found?.version ?? null, devices, reason }
  }
  if (!found) {
    const why = whatLacks(about.stderr) ?? about.error ?? 'no version in its output'
    return failed(`llama-server --version did not run (${why})`)
  }
  if (`b${found.build}` !== build)
    return failed(`llama-server reports build ${found.build}, expected ${build}`)

  const listing = await run(serverPath, ['--list-devices'], TIMEOUT_MS)
  const devices = parseDevices(`${listing.stdout}\n${listing.stderr}`)
  const needed = BACKEND_DEVICE[backend]
  if (needed && !devices.some(device => needed.line.test(device))) {
    const seen = devices.length > 0 ? ` (it saw: ${devices.join('; ')})` : ''
    return failed(`the ${backend} build found no ${needed.name} device${seen}`, devices)
  }
  return { ok: true, version: found.version, devices }
}

/** What Linux says when a program needs more than the system has. */
function whatLacks(output: string): string | undefined {
  const [, library] = /while loading shared libraries: ([^:]+):/.exec(output) ?? []
  if (library) return `this system lacks ${library}: install it, then try again`
  const [, newer] = /version [`'"](\w+_[\d.]+)['"] not found/.exec(output) ?? []
  return newer && `this system is too old for it: it needs ${newer}`
}

export function parseVersion(
  output: string,
): { readonly build: string; readonly version: string } | undefined {
  const [, text, number, commit] =
    /version:\s*(\S.*?)\s*\(\s*build\s+(\d+)\s*,\s*commit\s+([0-9a-f]+)\s*\)/i.exec(output) ?? []
  if (number) return { build: number, version: `${text} (build ${number}, commit ${commit})` }
  const [, build, hash] = /version:\s*(\d+)\s*\(\s*([0-9a-f]+)\s*\)/i.exec(output) ?? []
  return build === undefined ? undefined : { build, version: `build ${build} (commit ${hash})` }
}

/** Lines such as "CUDA0: NVIDIA GeForce RTX 4060 (8188 MiB, 7000 MiB free)". */
export function parseDevices(output: string): readonly string[] {
  return output
    .split('\n')
    .map(line => line.trim())
    .filter(line => /^[a-z][\w-]*\d\s*:/i.test(line))
}

import type { Backend, GpuInfo, HardwareInfo } from '../types/index.ts'

/** What llama.cpp should compute on here. */
export interface BackendChoice {
  /** Null when nothing can be used. */
  readonly backend: Backend | null
  readonly supported: boolean
  /** A sentence for the user. */
  readonly reason: string
  /** The card whose memory it uses; null for the processor. */
  readonly gpu: GpuInfo | null
}

/** The first major version of NVIDIA's driver that the CUDA build takes. */
const CUDA_MIN_DRIVER = 580
/** How much of its memory a Mac lends to its graphics. */
const APPLE_GPU_SHARE = 0.66
/** A card with less isn't worth using. */
const MIN_GPU_VRAM = 2 * 2 ** 30

/** `excluded` names what did not start here, or is not to be used. */
export function chooseBackend(hardware: HardwareInfo, excluded: readonly Backend[] = []): BackendChoice {
  const { os, arch } = hardware
  if (os === 'macos') return onMac(hardware, excluded)
  if (arch !== 'x64')
    return unsupported(
      os === 'linux'
        ? 'Running models on Linux is not available in Velmora yet. You can use models running on your Windows computers from here.'
        : 'Running models on Windows on ARM is not available in Velmora yet; it needs a Windows computer with an x64 (Intel or AMD) processor.',
    )
  return onPc(hardware.gpus, excluded)
}

function onMac({ arch, ramBytes }: HardwareInfo, excluded: readonly Backend[]): BackendChoice {
  if (arch !== 'arm64')
    return unsupported(
      'Running models on an Intel Mac is not available in Velmora; it needs a Mac with Apple silicon (M1 or newer). You can use models running on your other computers from this Mac.',
    )
  if (excluded.includes('metal'))
    return unsupported('The Metal build of llama.cpp did not start on this Mac.')
  const gpu: GpuInfo = {
    name: 'Apple GPU',
    vendor: 'apple',
    vramBytes: Math.round(ramBytes * APPLE_GPU_SHARE),
  }
  const reason = 'Apple silicon: using the Metal build, on the GPU with shared memory.'
  return { backend: 'metal', supported: true, reason, gpu }
}

function onPc(gpus: readonly GpuInfo[], excluded: readonly Backend[]): BackendChoice {
  const canUse = (backend: Backend) => !excluded.includes(backend)
  const nvidia = bestGpu(gpus.filter(({ vendor }) => vendor === 'nvidia'))
  if (nvidia && canUse('cuda')) {
    const { name, driverVersion } = nvidia
    const driver = driverMajor(driverVersion)
    if (driver !== undefined && driver >= CUDA_MIN_DRIVER)
      return using('cuda', nvidia, `${name} with driver ${driverVersion}: using the CUDA build.`)
    const why =
      driver === undefined
        ? 'its driver version is unknown'
        : `driver ${driverVersion} is older than ${CUDA_MIN_DRIVER}, which the CUDA build needs`
    if (canUse('vulkan'))
      return using(
        'vulkan',
        nvidia,
        `${name}: ${why}, so using the Vulkan build. Updating the NVIDIA driver allows the faster CUDA build.`,
      )
  }
  const gpu = bestGpu(gpus)
  if (gpu && canUse('vulkan')) return using('vulkan', gpu, `${gpu.name}: using the Vulkan build.`)
  if (!canUse('cpu')) return unsupported('None of the llama.cpp builds started on this computer.')
  return using('cpu', null, `${whyProcessor(gpus, excluded)}; models run on the processor, which is slower.`)
}

function whyProcessor(gpus: readonly GpuInfo[], excluded: readonly Backend[]): string {
  if (excluded.length > 0) return 'The graphics builds did not start on this computer'
  if (gpus.length > 0) return 'No graphics card with at least 2 GB of its own memory was found'
  return 'No graphics card was found'
}

/** The one with the most memory, the first of equal ones. */
function bestGpu(gpus: readonly GpuInfo[]): GpuInfo | undefined {
  return gpus
    .filter(({ vramBytes }) => (vramBytes ?? 0) >= MIN_GPU_VRAM)
    .toSorted((a, b) => (b.vramBytes ?? 0) - (a.vramBytes ?? 0))[0]
}

function driverMajor(version = ''): number | undefined {
  const [digits] = /^\d+/.exec(version) ?? []
  return digits === undefined ? undefined : Number(digits)
}

function using(backend: Backend, gpu: GpuInfo | null, reason: string): BackendChoice {
  return { backend, supported: true, reason, gpu }
}

function unsupported(reason: string): BackendChoice {
  return { backend: null, supported: false, reason, gpu: null }
}

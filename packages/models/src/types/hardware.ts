export type Os = 'windows' | 'macos' | 'linux'
export type Arch = 'x64' | 'arm64'
export type GpuVendor = 'nvidia' | 'amd' | 'intel' | 'apple' | 'other'

/** One graphics adapter. */
export interface GpuInfo {
  readonly name: string
  readonly vendor: GpuVendor
  /** Memory of its own; null when unknown, as on Apple silicon, which shares the computer's. */
  readonly vramBytes: number | null
  readonly driverVersion?: string
}

/** What this computer has, as far as it could be read. */
export interface HardwareInfo {
  readonly os: Os
  readonly arch: Arch
  readonly cpu: string
  /** Logical processors. */
  readonly cores: number
  readonly ramBytes: number
  readonly gpus: readonly GpuInfo[]
  /** Whether this system's reading is known to be complete. */
  readonly verified: boolean
  /** How the reading went, for the log. */
  readonly notes: readonly string[]
  readonly freeDiskBytes?: number
}

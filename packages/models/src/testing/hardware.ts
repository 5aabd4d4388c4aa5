import type { GpuInfo, HardwareInfo } from '../types/index.ts'

export const GIB = 2 ** 30

export const RTX_4060: GpuInfo = {
  name: 'NVIDIA GeForce RTX 4060',
  vendor: 'nvidia',
  vramBytes: 8 * GIB,
  driverVersion: '581.57',
}

/** Without any fields, a Windows computer with 16 GiB of memory and no graphics card. */
export function sampleHardware(fields: Partial<HardwareInfo> = {}): HardwareInfo {
  return {
    os: 'windows',
    arch: 'x64',
    cpu: 'AMD Ryzen 5 5600 6-Core Processor',
    cores: 12,
    ramBytes: 16 * GIB,
    gpus: [],
    verified: true,
    notes: [],
    freeDiskBytes: 500 * GIB,
    ...fields,
  }
}

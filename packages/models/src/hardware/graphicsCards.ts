import { isRecord, parseRecord, recordsIn, textIn } from '@velmora/ground'
import type { GpuInfo, GpuVendor } from '../types/index.ts'

/** The cards in the table that `nvidia-smi` prints: name, memory in MiB, driver. */
export function parseNvidiaSmi(output: string): GpuInfo[] {
  return output.split(/\r?\n/).flatMap(line => {
    const [name, memory, driverVersion] = line.split(',').map(field => field.trim())
    if (!name || memory === undefined || driverVersion === undefined) return []
    const mib = Number(memory)
    const vramBytes = Number.isFinite(mib) && mib > 0 ? Math.round(mib * 2 ** 20) : null
    return [{ name, vendor: 'nvidia', vramBytes, ...(driverVersion && { driverVersion }) }]
  })
}

/** The real adapters among what Windows lists, with the memory that its registry gives for them. */
export function parseWindowsGpus(output: string): GpuInfo[] {
  const probe = parseRecord(output) ?? {}
  const registry = entriesIn(probe, 'reg')
  return entriesIn(probe, 'cim').flatMap(adapter => {
    const name = textIn(adapter, 'name')
    const device = textIn(adapter, 'pnp')
    if (!name || !isHardware(name, device)) return []
    const entry = registryEntry(registry, name, device.toLowerCase())
    const vendor = vendorOf(name, device)
    const version = textIn(adapter, 'ver')
    const driverVersion = vendor === 'nvidia' ? nvidiaDriverFromWindows(version) : version
    const vramBytes = bytesOf(entry?.qw) ?? bytesOf(entry?.mem)
    return [{ name, vendor, vramBytes, ...(driverVersion && { driverVersion }) }]
  })
}

export function vendorOf(name: string, device = ''): GpuVendor {
  const text = `${name} ${device}`.toLowerCase()
  const known: readonly (readonly [RegExp, GpuVendor])[] = [
    [/ven_10de|nvidia|geforce|quadro|tesla/, 'nvidia'],
    [/ven_1002|ven_1022|\bamd\b|radeon|ati /, 'amd'],
    [/ven_8086|intel/, 'intel'],
    [/apple/, 'apple'],
  ]
  return known.find(([pattern]) => pattern.test(text))?.[1] ?? 'other'
}

/** A size from the registry, where drivers store numbers, texts or bytes with the lowest first. */
export function bytesOf(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) && value > 0 ? value : null
  if (typeof value === 'string') return /^\d+$/.test(value) ? Number(value) : null
  if (!Array.isArray(value) || !value.every(byte => typeof byte === 'number')) return null
  return value.reduceRight((sum, byte) => sum * 256 + byte, 0) || null
}

/** Windows hides NVIDIA's own version in the last five digits of a longer one: 32.0.15.8157 is 581.57. */
export function nvidiaDriverFromWindows(version: string): string {
  const digits = version.split('.').slice(2).join('')
  if (!/^\d{5,}$/.test(digits)) return version
  return `${Number(digits.slice(-5, -2))}.${digits.slice(-2)}`
}

type Entry = Readonly<Record<string, unknown>>

/** PowerShell writes a list of one as that one. */
function entriesIn(probe: Entry, name: string): readonly Entry[] {
  const entry = probe[name]
  return isRecord(entry) ? [entry] : recordsIn(probe, name)
}

/** Neither made of software nor a remote screen. */
function isHardware(name: string, device: string): boolean {
  if (device && !/^pci\\/i.test(device)) return false
  return !/microsoft basic|remote display|virtual/i.test(name)
}

function registryEntry(registry: readonly Entry[], name: string, device: string): Entry | undefined {
  const named = registry.filter(entry => textIn(entry, 'name') === name)
  const own = named.find(entry => {
    const [id = ''] = textIn(entry, 'dev').toLowerCase().split('&rev_')
    return device.includes(id)
  })
  return own ?? named[0]
}

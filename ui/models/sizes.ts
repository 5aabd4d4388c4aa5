import type { DownloadPlan } from '../../src/shared/bridge/index.ts'

/** Amounts as the models' pages tell them. Sizes count in steps of 1024, as the system's file manager does. */
const GIB = 2 ** 30
const MIB = 2 ** 20

/** Below it a download counts as standing still. */
const SLOWEST = 1024

/** "2.5 GB", "5 GB", "24 GB". */
export function formatGb(bytes: number): string {
  const size = bytes / GIB
  return `${size >= 10 ? Math.round(size) : oneDecimal(size)} GB`
}

/** "500 MB", and "2.5 GB" from one gigabyte on. */
export function formatSize(bytes: number): string {
  if (Math.abs(bytes) >= GIB) return formatGb(bytes)
  return `${Math.max(0, Math.round(bytes / MIB))} MB`
}

/** For a download that the disk has no room for. */
export function roomAdvice({ diskNeededBytes }: Pick<DownloadPlan, 'diskNeededBytes'>): string {
  return `Not enough space: this needs ${formatGb(diskNeededBytes)} free. Free some space, or save models on another drive (Models → This computer → Change).`
}

/** "38.4 MB/s"; empty while hardly anything arrives. */
export function formatSpeed(bytesPerSecond: number | null | undefined): string {
  if (!bytesPerSecond || bytesPerSecond < SLOWEST) return ''
  return `${(bytesPerSecond / MIB).toFixed(1)} MB/s`
}

/** "about 3 min left"; empty when that can't be told. */
export function formatTimeLeft(remainingBytes: number, bytesPerSecond: number | null | undefined): string {
  if (!bytesPerSecond || bytesPerSecond < SLOWEST || remainingBytes <= 0) return ''
  const seconds = remainingBytes / bytesPerSecond
  if (seconds < 60) return 'under a minute left'
  if (seconds < 3600) return `about ${Math.round(seconds / 60)} min left`
  return `about ${oneDecimal(seconds / 3600)} h left`
}

/** "4.2B parameters"; empty when the count is unknown. */
export function formatParameters(count: number | null | undefined): string {
  if (!count) return ''
  if (count < 1e9) return `${Math.round(count / 1e6)}M parameters`
  const billions = count / 1e9
  return `${billions < 10 ? oneDecimal(billions) : Math.round(billions)}B parameters`
}

/** Without the ".0" of a whole number. */
function oneDecimal(value: number): string {
  return value.toFixed(1).replace(/\.0$/, '')
}

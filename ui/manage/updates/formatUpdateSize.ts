const MIB = 2 ** 20
const GIB = 2 ** 30

/** "96 MB", "1.0 GB". Nothing is smaller than 1 MB. */
export function formatUpdateSize(bytes: number): string {
  if (bytes >= GIB) return `${(bytes / GIB).toFixed(1)} GB`
  return `${Math.max(1, Math.round(bytes / MIB))} MB`
}

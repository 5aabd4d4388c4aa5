/** A size as the sentences about models and memory give it. */
export function formatGB(bytes: number): string {
  const size = bytes / 2 ** 30
  return `${size >= 10 ? Math.round(size) : Math.round(size * 10) / 10} GB`
}

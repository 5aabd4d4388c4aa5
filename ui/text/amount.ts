/** A typed amount of money in cents' precision, or null when it is no number within the bounds. */
export function parseAmount(text: string, min: number, max: number): number | null {
  const typed = text.replace(',', '.').trim()
  if (!/^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(typed)) return null
  const amount = Number(typed)
  return amount >= min && amount <= max ? Math.round(amount * 100) / 100 : null
}

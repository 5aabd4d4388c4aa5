/** A typed amount of money in cents' precision, or null when it is no number within the bounds. */
export function parseAmount(text: string, min: number, max: number): number | null {
  const trimmed = text.trim()
  const [, whole = '', , part = ''] = GROUPED.exec(trimmed) ?? []
  const typed = whole ? `${whole.replace(/[^\d-]/g, '')}.${part}` : trimmed.replace(',', '.')
  if (!/^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(typed)) return null
  const amount = Number(typed)
  return amount >= min && amount <= max ? Math.round(amount * 100) / 100 : null
}

/** Three digits after a sign are no cents: "1,000", "1.000" and "1 000,50" are a thousand. */
const GROUPED = /^([+-]?[1-9]\d{0,2}([.,\s’'])\d{3}(?:\2\d{3})*)(?:(?!\2)[.,](\d{0,2}))?$/

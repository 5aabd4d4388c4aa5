interface Timed {
  readonly name: string
  readonly startTime: number
  readonly initiatorType?: string
}

// Runs in the page, and gets there as its own source text.
declare const performance: { getEntriesByType(kind: string): readonly Timed[] }

/**
 * The addresses that the page's code asked for before anybody pressed anything there. Of several that differ only by their
 * numbers, one is enough.
 */
export function askedByItself(): readonly string[] {
  const [press] = performance.getEntriesByType('first-input')
  const asked = performance.getEntriesByType('resource').filter(({ name, startTime, initiatorType = '' }) => {
    const isByCode = /^(?:fetch|xmlhttprequest)$/.test(initiatorType)
    return isByCode && name.length < 1000 && !(press && startTime > press.startTime)
  })
  return [...new Map(asked.map(({ name }) => [name.replace(/\d+/g, '0'), name])).values()].slice(0, 100)
}

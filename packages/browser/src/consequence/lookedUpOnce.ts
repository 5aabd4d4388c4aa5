const MAX_KNOWN = 10_000

/** Pages repeat their words, and each is looked up in many lists. */
export function lookedUpOnce<Found>(find: (text: string) => Found): (text: string) => Found {
  const known = new Map<string, { readonly found: Found }>()
  return text => {
    const before = known.get(text)
    if (before) return before.found
    if (known.size === MAX_KNOWN) known.clear()
    const found = find(text)
    known.set(text, { found })
    return found
  }
}

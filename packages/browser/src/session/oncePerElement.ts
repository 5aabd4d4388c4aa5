import type { SnapshotElement } from './SnapshotElement.ts'

/** Reads something off an element only once. Lists and forms are long, and each of their rows and fields asks for the same. */
export function oncePerElement<T>(read: (element: SnapshotElement) => T): (element: SnapshotElement) => T {
  const known = new WeakMap<SnapshotElement, { readonly found: T }>()
  return element => {
    const before = known.get(element)
    if (before) return before.found
    const found = read(element)
    known.set(element, { found })
    return found
  }
}

/** In how many of several lists each thing stands. */
export function countEach<Thing>(lists: readonly Iterable<Thing>[]): ReadonlyMap<Thing, number> {
  const counts = new Map<Thing, number>()
  for (const each of lists.flatMap(list => [...new Set(list)])) counts.set(each, (counts.get(each) ?? 0) + 1)
  return counts
}

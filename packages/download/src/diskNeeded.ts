const GIB = 2 ** 30

/** The free space to ask for before so many bytes are downloaded. */
export function diskNeeded(bytes: number): number {
  return Math.ceil(bytes * 1.1) + GIB
}

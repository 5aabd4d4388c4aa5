import { isPathWithin } from './targets.ts'

/** Velmora's own data folder, by where it really is. */
export interface OwnData {
  readonly folder: string
  /** The part in which the agent's browser leaves downloads, pictures and pages: files like any other. */
  readonly browserOutput: string
}

export const OWN_DATA_KEPT =
  "Velmora's own data folder (its keys and history) can't be shared with the operator."

/**
 * Whether a path is kept from tools. A granted folder above Velmora's data doesn't open it: who allows their home
 * folder means their own files. Only a grant that names the data does, and since nobody is asked about kept paths,
 * no approval can become one.
 */
export function isKept(
  path: string,
  { folder, browserOutput }: OwnData,
  directories: readonly string[],
): boolean {
  if (!isPathWithin(path, folder) || isPathWithin(path, browserOutput)) return false
  return !directories.some(entry => isPathWithin(entry, folder) && isPathWithin(path, entry))
}

import type { FileEntry, ItemKind } from '../../../src/shared/bridge/index.ts'

/** What the user is naming: a new item in a folder, or an item that is there. */
export type Naming = { readonly folder: string; readonly kind: ItemKind } | { readonly path: string }

/** One line of the explorer: an item, or the field for the name of a new one. */
export type TreeRow =
  | { readonly id: string; readonly depth: number; readonly entry: FileEntry }
  | { readonly id: string; readonly depth: number; readonly newIn: string; readonly kind: ItemKind }

/** No item is called so. */
export const newItemId = (folder: string): string => `${folder}/`

interface Tree {
  readonly entriesOf: (folder: string) => readonly FileEntry[]
  readonly isOpen: (folder: string) => boolean
}

/** The open folders one below the other, as they are shown. */
export function treeRows({ entriesOf, isOpen }: Tree, naming: Naming | null): readonly TreeRow[] {
  const rows: TreeRow[] = []
  const addFolder = (folder: string, depth: number): void => {
    if (naming && 'folder' in naming && naming.folder === folder)
      rows.push({ id: newItemId(folder), depth, newIn: folder, kind: naming.kind })
    for (const entry of entriesOf(folder)) {
      rows.push({ id: entry.path, depth, entry })
      if (entry.kind === 'dir' && isOpen(entry.path)) addFolder(entry.path, depth + 1)
    }
  }
  addFolder('', 0)
  return rows
}

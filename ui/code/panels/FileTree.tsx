import { useState } from 'react'
import type { FileEntry, ItemKind } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, IconButton, type MenuItem } from '../../kit/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { TreeMenu } from './TreeMenu.tsx'
import { TreeNameInput } from './TreeNameInput.tsx'
import { type FileTreeState, useFileTree } from './useFileTree.ts'

interface Props {
  readonly api: WorkbenchApi
  readonly activePath: string | null
  /** Changes when files changed on the disk. */
  readonly reloads: number
  readonly visible: boolean
  readonly onOpenAnother: () => void
  readonly onClose: () => void
}

/** What the user is naming: a new item in a folder, or an item that is there. */
type Naming = { readonly folder: string; readonly kind: ItemKind } | { readonly path: string }

/** The project's files, folder by folder. */
export function FileTree({ api, activePath, reloads, visible, onOpenAnother, onClose }: Props) {
  const tree = useFileTree(api, reloads, visible)
  const [naming, setNaming] = useState<Naming | null>(null)
  return (
    <>
      <div className="pane-tools">
        <IconButton
          icon="file"
          label="New file"
          size={16}
          onClick={() => setNaming({ folder: '', kind: 'file' })}
        />
        <IconButton
          icon="folder"
          label="New folder"
          size={16}
          onClick={() => setNaming({ folder: '', kind: 'dir' })}
        />
        <IconButton icon="refresh" label="Refresh" size={16} onClick={tree.refresh} />
        <button
          type="button"
          className="button small quiet end"
          title="Open another folder"
          onClick={onOpenAnother}
        >
          Open
        </button>
        <IconButton icon="x" label="Close this folder" size={16} onClick={onClose} />
      </div>
      <ErrorNote error={tree.error} />
      <div className="tree">
        <Folder path="" depth={0} {...{ tree, api, activePath, naming, setNaming }} />
      </div>
    </>
  )
}

interface FolderProps {
  readonly path: string
  readonly depth: number
  readonly tree: FileTreeState
  readonly api: WorkbenchApi
  readonly activePath: string | null
  readonly naming: Naming | null
  readonly setNaming: (naming: Naming | null) => void
}

function Folder({ path, depth, ...shared }: FolderProps) {
  const { tree, naming, setNaming } = shared
  const kind = naming && 'folder' in naming && naming.folder === path ? naming.kind : null
  const create = (name: string | null) => {
    setNaming(null)
    if (name && kind) void tree.create(path, kind, name)
  }
  return (
    <ul>
      {kind && (
        <li>
          <TreeNameInput
            depth={depth}
            label={kind === 'file' ? 'Name of the new file' : 'Name of the new folder'}
            placeholder={kind === 'file' ? 'file name' : 'folder name'}
            onDone={create}
          />
        </li>
      )}
      {tree.entriesOf(path).map(entry => (
        <li key={entry.path}>
          <Item entry={entry} depth={depth} {...shared} />
          {entry.kind === 'dir' && tree.isOpen(entry.path) && (
            <Folder path={entry.path} depth={depth + 1} {...shared} />
          )}
        </li>
      ))}
    </ul>
  )
}

function Item({ entry, depth, ...shared }: { readonly entry: FileEntry } & Omit<FolderProps, 'path'>) {
  const { tree, api, activePath, naming, setNaming } = shared
  const { path, name, kind } = entry
  if (naming && 'path' in naming && naming.path === path) {
    const rename = (next: string | null) => {
      setNaming(null)
      if (next && next !== name) void tree.rename(path, next)
    }
    return <TreeNameInput depth={depth} label={`New name of ${name}`} initial={name} onDone={rename} />
  }
  const isOpen = kind === 'dir' ? tree.isOpen(path) : undefined
  const createHere = (what: ItemKind) => {
    if (!isOpen) tree.toggle(path)
    setNaming({ folder: path, kind: what })
  }
  const menu: readonly MenuItem[] = [
    ...(kind === 'dir'
      ? [
          { label: 'New file here', run: () => createHere('file') },
          { label: 'New folder here', run: () => createHere('dir') },
        ]
      : [{ label: 'Explain with AI', run: () => api.askAi(`Explain what ${path} does.`, 'ask') }]),
    { label: 'Rename', run: () => setNaming({ path }) },
    { label: 'Show in folder', run: () => ignoreFailure(velmora.code('reveal', { path })) },
    { label: 'Delete', danger: true, run: () => void tree.remove(entry) },
  ]
  return (
    <div className="tree-row" data-active={path === activePath || undefined}>
      <button
        type="button"
        className="row"
        style={{ paddingInlineStart: 4 + 14 * depth }}
        title={path}
        aria-expanded={isOpen}
        aria-current={path === activePath || undefined}
        onClick={() => (kind === 'dir' ? tree.toggle(path) : ignoreFailure(api.open(path)))}
      >
        <span className="tree-mark">
          {kind === 'dir' ? (
            <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} size={14} />
          ) : (
            <FileGlyph name={name} />
          )}
        </span>
        <span className="grow">{name}</span>
      </button>
      <TreeMenu label={`More for ${name}`} items={menu} />
    </div>
  )
}

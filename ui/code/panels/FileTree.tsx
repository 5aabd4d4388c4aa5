import { memo, useMemo, useState } from 'react'
import type { ItemKind } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, IconButton, type MenuItem } from '../../kit/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { LongList } from './LongList.tsx'
import { TreeMenu } from './TreeMenu.tsx'
import { TreeNameInput } from './TreeNameInput.tsx'
import { type Naming, newItemId, type TreeRow, treeRows } from './treeRows.ts'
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
      <Rows {...{ tree, api, activePath, naming, setNaming }} />
    </>
  )
}

interface RowsProps {
  readonly tree: FileTreeState
  readonly api: WorkbenchApi
  readonly activePath: string | null
  readonly naming: Naming | null
  readonly setNaming: (naming: Naming | null) => void
}

function Rows(props: RowsProps) {
  const { tree, naming } = props
  const { entriesOf, isOpen } = tree
  const rows = useMemo(() => treeRows({ entriesOf, isOpen }, naming), [entriesOf, isOpen, naming])
  return (
    <LongList
      className="tree"
      rows={rows}
      idOf={idOf}
      wanted={naming && 'folder' in naming ? newItemId(naming.folder) : undefined}
      draw={row => ('entry' in row ? <Item {...row} {...props} /> : <NewItem {...row} {...props} />)}
    />
  )
}

const idOf = ({ id }: TreeRow) => id

type RowOf<Field extends string> = Extract<TreeRow, Readonly<Record<Field, unknown>>>

function NewItem({ newIn, kind, depth, tree, setNaming }: RowOf<'newIn'> & RowsProps) {
  return (
    <TreeNameInput
      depth={depth}
      label={kind === 'file' ? 'Name of the new file' : 'Name of the new folder'}
      placeholder={kind === 'file' ? 'file name' : 'folder name'}
      onDone={name => {
        setNaming(null)
        if (name) void tree.create(newIn, kind, name)
      }}
    />
  )
}

const Item = memo(function Item(props: RowOf<'entry'> & RowsProps) {
  const { entry, depth, tree, api, activePath, naming, setNaming } = props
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
})

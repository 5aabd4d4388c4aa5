import type { ReactNode, RefObject } from 'react'
import type { CodeState, PluginView } from '../../../src/shared/bridge/index.ts'
import { FileTree } from '../panels/FileTree.tsx'
import { GitPanel } from '../panels/GitPanel.tsx'
import { PluginsPanel } from '../panels/PluginsPanel.tsx'
import { RunPanel } from '../panels/RunPanel.tsx'
import { SearchPanel } from '../panels/SearchPanel.tsx'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { SIDE_PANELS, type SidePanelName } from './ActivityBar.tsx'

interface Props {
  readonly name: SidePanelName
  readonly shown: boolean
  readonly folder: CodeState
  readonly api: WorkbenchApi
  readonly activePath: string | null
  readonly reloads: number
  readonly visible: boolean
  /** The model that the user has chosen for the assistant. */
  readonly modelKey: string | undefined
  readonly plugins: readonly PluginView[]
  readonly onPlugins: (plugins: readonly PluginView[]) => void
  readonly searchField: RefObject<HTMLInputElement | null>
  /** Hears whether the folder is a git repository now. */
  readonly onRepository: (isRepository: boolean) => void
  /** Opens the project whose repository the folder belongs to. */
  readonly onOpenAround: () => Promise<void>
  readonly onOpenAnother: () => void
  readonly onClose: () => void
  readonly children: ReactNode
}

/** The panel left of the editor. Each begins afresh when it is chosen. */
export function SidePanel({ name, shown, folder, children, ...props }: Props) {
  const { label } = SIDE_PANELS[name]
  return (
    <aside className="code-side" aria-label={label} hidden={!shown}>
      <h2 className="pane-head">
        {label}
        {name === 'files' && (
          <span className="grow" title={folder.root ?? undefined}>
            {folder.name}
          </span>
        )}
      </h2>
      <Body name={name} folder={folder} {...props} />
      {children}
    </aside>
  )
}

function Body({
  name,
  folder,
  api,
  activePath,
  visible,
  plugins,
  ...props
}: Omit<Props, 'children' | 'shown'>) {
  switch (name) {
    case 'files':
      return (
        <FileTree
          api={api}
          activePath={activePath}
          reloads={props.reloads}
          visible={visible}
          onOpenAnother={props.onOpenAnother}
          onClose={props.onClose}
        />
      )
    case 'search':
      return <SearchPanel api={api} field={props.searchField} />
    case 'git':
      return (
        <GitPanel
          api={api}
          folder={folder}
          visible={visible}
          modelKey={props.modelKey}
          onRepository={props.onRepository}
          onOpenAround={props.onOpenAround}
        />
      )
    case 'run':
      return <RunPanel api={api} activePath={activePath} plugins={plugins} />
    case 'plugins':
      return <PluginsPanel api={api} plugins={plugins} onChange={props.onPlugins} />
  }
}

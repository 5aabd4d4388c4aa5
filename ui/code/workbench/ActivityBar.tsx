import { IconButton, type IconName } from '../../kit/index.ts'

export type SidePanelName = 'files' | 'search' | 'git' | 'run' | 'plugins'

export const SIDE_PANELS: Readonly<
  Record<SidePanelName, { readonly label: string; readonly icon: IconName }>
> = {
  files: { label: 'Files', icon: 'files' },
  search: { label: 'Search', icon: 'search' },
  git: { label: 'Source control', icon: 'branch' },
  run: { label: 'Run and test', icon: 'flask' },
  plugins: { label: 'Plugins', icon: 'puzzle' },
}
const NAMES = Object.keys(SIDE_PANELS) as SidePanelName[]

interface Props {
  readonly side: SidePanelName | null
  readonly onSide: (side: SidePanelName | null) => void
  readonly terminal: boolean
  readonly onTerminal: () => void
  readonly ai: boolean
  readonly onAi: () => void
}

/** What shows beside the editor. */
export function ActivityBar({ side, onSide, terminal, onTerminal, ai, onAi }: Props) {
  return (
    <nav className="code-panels" aria-label="Code panels">
      {NAMES.map(name => (
        <IconButton
          key={name}
          {...SIDE_PANELS[name]}
          aria-pressed={side === name}
          onClick={() => onSide(side === name ? null : name)}
        />
      ))}
      <span className="gap" />
      <IconButton
        icon="terminal"
        label="Terminal"
        title="Terminal (Ctrl+`)"
        aria-pressed={terminal}
        onClick={onTerminal}
      />
      <IconButton icon="sparkle" label="AI" title="AI (Ctrl+Shift+I)" aria-pressed={ai} onClick={onAi} />
    </nav>
  )
}

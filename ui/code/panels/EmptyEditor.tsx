import { Icon } from '../../kit/index.ts'

interface Props {
  readonly onGoToFile: () => void
  readonly onAsk: () => void
}

/** Stands in the editor's place while no file is open. */
export function EmptyEditor({ onGoToFile, onAsk }: Props) {
  return (
    <div className="empty-editor">
      <Icon name="braces" size={44} />
      <p>Open a file from the left, or</p>
      <div className="actions">
        <button type="button" className="button" onClick={onGoToFile}>
          Go to file <kbd>Ctrl P</kbd>
        </button>
        <button type="button" className="button" onClick={onAsk}>
          Ask the AI to build something
        </button>
      </div>
    </div>
  )
}

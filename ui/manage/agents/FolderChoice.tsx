import { ErrorNote, Icon } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'

/** The folders that an agent may use, each chosen in the system's own dialog. */
export function FolderChoice({
  folders,
  onChange,
}: {
  readonly folders: readonly string[]
  readonly onChange: (change: (folders: readonly string[]) => readonly string[]) => void
}) {
  const { busy, error, act } = useAction()
  const add = () =>
    act(async () => {
      const folder = await velmora.chooseDirectory()
      if (folder) onChange(folders => [...new Set([...folders, folder])])
    })
  return (
    <div className="field">
      <span>Folders</span>
      {folders.length === 0 && <span className="hint">None.</span>}
      {folders.map(folder => (
        <span key={folder} className="chip folder">
          {folder}
          <button
            type="button"
            className="chip-remove"
            aria-label={`Remove ${folder}`}
            onClick={() => onChange(folders => folders.filter(each => each !== folder))}
          >
            <Icon name="x" size={12} />
          </button>
        </span>
      ))}
      <button type="button" className="button small" disabled={busy} onClick={add}>
        Add folder…
      </button>
      <ErrorNote error={error} />
    </div>
  )
}

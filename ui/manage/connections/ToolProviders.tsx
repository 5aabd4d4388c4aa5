import { StatusLabel } from '../../kit/index.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { plural, providerStateLabel } from '../../text/index.ts'

/** Every family of tools, with its state. */
export function ToolProviders() {
  const { providers, engineReady } = useAppStore()
  return (
    <section aria-label="Tools" data-anchor="tools">
      <h2 className="section-heading">Tools</h2>
      {!engineReady && <p className="hint">Waiting for tools to start before tasks run…</p>}
      {providers.length === 0 ? (
        <p className="hint">No tool providers are registered.</p>
      ) : (
        <ul className="providers">
          {providers.map(({ id, title, detail, state, toolCount }) => (
            <li key={id}>
              <h3>{title}</h3>
              <p className="hint">{detail}</p>
              <StatusLabel info={providerStateLabel(state)} />
              <span className="count">{plural(toolCount, 'tool')}</span>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

import '../items.css'
import './connections.css'
import { useState } from 'react'
import { EmptyState, takeFocus } from '../../kit/index.ts'
import { drafts } from '../../store/drafts.ts'
import { SettingsPanel } from '../settings/SettingsPanel.tsx'
import type { SettingsSectionProps } from '../settings/SettingsSectionProps.ts'
import { ConnectionCard } from './ConnectionCard.tsx'
import { ConnectService, NEW_CONNECTION } from './ConnectService.tsx'
import { ToolProviders } from './ToolProviders.tsx'
import { useConnections } from './useConnections.ts'

/** The outside apps and services that agents can be given, and the families of tools that Velmora has itself. */
export function ConnectionsPage({ label }: SettingsSectionProps) {
  const connections = useConnections()
  /** Of the box in which a service is connected. */
  const [stage, setStage] = useState<'unopened' | 'open' | 'closed'>(() =>
    drafts.findIn(NEW_CONNECTION) === undefined ? 'unopened' : 'open',
  )
  const isOpen = stage === 'open'
  const connectButton = (size = '') => (
    <button
      // Where the box was opened, the keyboard goes on.
      ref={stage === 'closed' ? takeFocus : undefined}
      type="button"
      className={`button primary ${size}`}
      data-anchor="connect-service"
      onClick={() => setStage('open')}
    >
      Connect a service
    </button>
  )
  return (
    <SettingsPanel
      title={label}
      lede="The accounts, services and tools Velmora can use, each with its honest, tested status."
      action={!isOpen && connections && connections.length > 0 && connectButton()}
    >
      <div className="connections">
        <section aria-label="Accounts and services">
          <h2 className="section-heading">Accounts and services</h2>
          <div className="items">
            {isOpen && <ConnectService onDone={() => setStage('closed')} />}
            {!connections && <p className="hint">Loading…</p>}
            {!isOpen && connections?.length === 0 && (
              <EmptyState title="Nothing connected yet." action={connectButton('small')}>
                Name an app or service and Velmora proposes the safest way to reach it — an MCP server, its
                API, the browser, the desktop app or a folder — and tests it before calling it connected.
                Agents can use a connection only when you give it to them.
              </EmptyState>
            )}
            {connections?.map(connection => (
              <ConnectionCard key={connection.id} connection={connection} />
            ))}
          </div>
        </section>
        <ToolProviders />
      </div>
    </SettingsPanel>
  )
}

import { useEffect, useState } from 'react'
import type { PluginCategory, PluginView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, isIconName, Switch, singlePress } from '../../kit/index.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { thrownMessage } from '../../text/index.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { askForTrust } from './askForTrust.ts'
import { runPluginCommand } from './runPluginCommand.ts'

interface Props {
  readonly api: WorkbenchApi
  readonly plugins: readonly PluginView[]
  readonly onChange: (plugins: readonly PluginView[]) => void
}

const PLUGIN_CATEGORIES: readonly ('All' | PluginCategory)[] = [
  'All',
  'Formatters',
  'Linters',
  'Testing',
  'Languages',
  'AI',
  'Themes',
  'Git',
  'Deploy',
  'Tools',
]

/** Every plug-in, to be switched on and off, and the way to add one's own. */
export function PluginsPanel({ api, plugins, onChange }: Props) {
  const [category, setCategory] = useState<(typeof PLUGIN_CATEGORIES)[number]>('All')
  const [search, setSearch] = useState('')
  const { error, setError, attempt } = useAttempt()
  // What they would run may have changed meanwhile.
  useEffect(() => {
    velmora.code('plugins').then(onChange, () => {})
  }, [onChange])
  const wanted = search.toLowerCase()
  const shown = plugins.filter(
    ({ name, description, category: own }) =>
      (category === 'All' || own === category) && `${name} ${description}`.toLowerCase().includes(wanted),
  )
  const run = (pluginId: string, commandId: string) =>
    runPluginCommand(pluginId, commandId, api).catch(failure => setError(thrownMessage(failure)))
  const toggle = async ({ id, name }: PluginView, enabled: boolean) => {
    const what = `While it is on, ${name} runs or follows this by itself whenever a file is saved here`
    const turn = (enabled: boolean) => {
      const change = (read?: string) => velmora.code('setPlugin', { id, enabled, ...(read && { read }) })
      return askForTrust(change, 'Turn on', api, what)
    }
    // Whoever doesn't agree wants it off, and no reminder at each save.
    const changed = (await turn(enabled)) ?? (await turn(false))
    if (changed) onChange(changed)
  }
  const add = async () => {
    const all = await velmora.code('addPlugin')
    onChange(all)
    const added = all.at(-1)
    if (added?.waits) await toggle(added, true)
  }
  return (
    <>
      <div className="pane-form">
        <input
          className="text-field"
          placeholder="Search plugins"
          aria-label="Search plugins"
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        <div className="actions categories" role="tablist" aria-label="Categories">
          {PLUGIN_CATEGORIES.map(each => (
            <button
              key={each}
              type="button"
              className="chip"
              role="tab"
              aria-selected={each === category}
              onClick={() => setCategory(each)}
            >
              {each}
            </button>
          ))}
        </div>
        <ErrorNote error={error} />
      </div>
      <div className="pane-list" {...singlePress}>
        {shown.map(plugin => (
          <Plugin
            key={plugin.id}
            plugin={plugin}
            onToggle={enabled => void attempt(() => toggle(plugin, enabled))}
            onRun={commandId => void run(plugin.id, commandId)}
          />
        ))}
        <button type="button" className="button small add-plugin" onClick={() => void attempt(add)}>
          <Icon name="plus" size={14} />
          Add your own plugin
        </button>
        <p className="hint">
          A plugin is a folder with a velmora-plugin.json listing commands (run in your shell), an optional
          save hook, and rules for the AI.
        </p>
      </div>
    </>
  )
}

interface PluginProps {
  readonly plugin: PluginView
  readonly onToggle: (enabled: boolean) => void
  readonly onRun: (commandId: string) => void
}

function Plugin({ plugin, onToggle, onRun }: PluginProps) {
  const { name, publisher, category, description, icon, enabled, waits, commands, onSave } = plugin
  return (
    <section className="plugin" data-on={enabled || undefined}>
      <div className="plugin-head">
        <Icon name={isIconName(icon) ? icon : 'puzzle'} size={17} />
        <span className="grow">
          <b>{name}</b>
          <span className="hint">
            {publisher} · {category}
          </span>
        </span>
        <Switch label={`${name} on`} checked={enabled} onChange={onToggle} />
      </div>
      <p>{description}</p>
      {waits && (
        <p className="hint">
          Off until you turn it on again: what it runs here is new, or has changed since you agreed to it.
        </p>
      )}
      {enabled && commands.length > 0 && (
        <div className="actions">
          {commands.map(({ id, title, command }) => (
            <button key={id} type="button" className="button small" title={command} onClick={() => onRun(id)}>
              {title}
            </button>
          ))}
        </div>
      )}
      {enabled && onSave && <p className="hint">Runs when you save matching files.</p>}
    </section>
  )
}

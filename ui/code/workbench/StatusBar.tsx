import { useSyncExternalStore } from 'react'
import type { CodeModelOption, CodeState } from '../../../src/shared/bridge/index.ts'
import { Icon, StatusDot } from '../../kit/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { usePerf } from '../../store/usePerf.ts'
import { formatRate } from '../../text/index.ts'
import { languageFor } from '../editor/languageFor.ts'
import type { EditorTabs } from '../files/EditorTabs.ts'
import { nameOf } from '../files/paths.ts'
import type { CodeModels } from '../useCodeModels.ts'

interface Props {
  readonly folder: CodeState
  readonly isRepository: boolean
  readonly tabs: EditorTabs
  readonly activePath: string | null
  readonly notice: string | null
  readonly completion: boolean
  readonly onCompletion: () => void
  readonly models: CodeModels
  readonly visible: boolean
}

export function StatusBar(props: Props) {
  const { folder, isRepository, tabs, activePath, notice, completion, onCompletion, models, visible } = props
  const model = models.chosen
  const canComplete = models.list.some(({ source, running }) => source === 'local' && running)
  return (
    <footer className="code-status">
      <span title={folder.root ?? undefined}>
        <Icon name="folder" size={14} />
        <span className="grow">{folder.name}</span>
      </span>
      {isRepository && (
        <span>
          <Icon name="branch" size={14} />
          git
        </span>
      )}
      <span className="status-notice grow" role="status">
        {notice}
      </span>
      {activePath && <Position tabs={tabs} />}
      {activePath && <span>{languageFor(nameOf(activePath)).label}</span>}
      {model &&
        (completion && !canComplete ? (
          <button
            type="button"
            title="AI completion as you type comes from a model that runs on this computer. Open Models"
            onClick={() => appStore.go({ view: 'models' })}
          >
            <Icon name="bolt" size={14} /> Autocomplete needs a model running here
          </button>
        ) : (
          <button type="button" title="AI completion as you type (Tab accepts)" onClick={onCompletion}>
            <Icon name="bolt" size={14} /> Autocomplete {completion ? 'on' : 'off'}
          </button>
        ))}
      <span>
        {/* The figures are read only while somebody can see them. */}
        {model?.source === 'local' && visible ? (
          <BusyModel model={model} />
        ) : (
          <>
            {model && <StatusDot tone="ok" />}
            <span className="grow">{model?.label ?? 'No model'}</span>
          </>
        )}
      </span>
    </footer>
  )
}

/** By itself, since it changes with every key. */
function Position({ tabs }: { readonly tabs: EditorTabs }) {
  const { line, column } = useSyncExternalStore(tabs.subscribe, tabs.getPosition)
  return (
    <span className="code">
      Ln {line}, Col {column}
    </span>
  )
}

function BusyModel({ model }: { readonly model: CodeModelOption }) {
  const load = usePerf()?.models.find(each => `local:${each.modelId}:${each.variantId}` === model.key)
  return (
    <>
      <StatusDot tone={model.running ? 'ok' : 'idle'} lit={load?.busy ?? false} />
      <span className="grow">{model.label}</span>
      {load?.genTps ? <span className="code">{formatRate(load.nowTps || load.genTps)} tok/s</span> : null}
    </>
  )
}

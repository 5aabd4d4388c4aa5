import { type FormEvent, useLayoutEffect, useState } from 'react'
import { CODE_LIMITS, type CodeState, type ProjectTemplate } from '../../src/shared/bridge/index.ts'
import { focusHeading } from '../app/useArrival.ts'
import { ErrorNote, Icon, type IconName, KeyCombo } from '../kit/index.ts'
import { RadioGroup } from '../kit/RadioGroup.tsx'
import { GetModel } from '../models/GetModel.tsx'
import { whyNoModel } from '../models/modelOffer.ts'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { useAction } from '../store/useAction.ts'
import { useAppValue } from '../store/useAppStore.ts'

interface Props {
  readonly state: CodeState
  readonly onState: (state: CodeState) => void
}

const TEMPLATES: readonly {
  readonly value: ProjectTemplate
  readonly label: string
  readonly icon: IconName
}[] = [
  { value: 'web', label: 'Website', icon: 'globe' },
  { value: 'node', label: 'Node.js', icon: 'braces' },
  { value: 'python', label: 'Python', icon: 'terminal' },
  { value: 'empty', label: 'Empty', icon: 'file' },
]

const FEATURES: readonly {
  readonly icon: IconName
  readonly keys: readonly string[]
  readonly text: string
}[] = [
  { icon: 'sparkle', keys: ['Ctrl', 'K'], text: 'edit with AI' },
  { icon: 'bolt', keys: ['Tab'], text: 'accept AI completion' },
  { icon: 'at', keys: ['Ctrl', 'L'], text: 'send selection to chat' },
  { icon: 'search', keys: ['Ctrl', 'P'], text: 'open any file' },
  { icon: 'terminal', keys: ['Ctrl', '`'], text: 'terminal' },
]

/** Without an open folder: the ways to open one, and what awaits the user there. */
export function CodeWelcome({ state, onState }: Props) {
  const { busy, error, act } = useAction()
  const onOwnKey = runsOnOwnKey(useAppValue('account'))
  const open = (request: () => Promise<CodeState>) => act(async () => onState(await request()))
  useLayoutEffect(focusHeading, [])
  return (
    <div className="code-welcome">
      <header>
        <p className="code-brand">
          <Icon name="braces" size={16} /> Velmora Code
        </p>
        <h1>
          Build anything,
          <br />
          <span>{onOwnKey ? 'with Claude and your own key.' : 'with AI that runs on your computer.'}</span>
        </h1>
        <p className="lede">
          A full editor with the AI built in: ask about your code, edit with Ctrl+K, autocomplete as you type,
          and an agent that writes, runs and tests changes for you. It answers with models on this computer,
          or with Claude and your own key.
        </p>
        <button
          type="button"
          className="button primary"
          disabled={busy}
          onClick={() => open(() => velmora.code('openFolder'))}
        >
          <Icon name="folder" size={16} />
          Open a folder
        </button>
        <ErrorNote error={error} />
      </header>
      <div className="code-cards">
        <NewProject busy={busy} onCreate={input => open(() => velmora.code('newProject', input))} />
        <section className="card">
          <h2>Recent</h2>
          {state.recents.length === 0 && <p className="hint">Folders you open show up here.</p>}
          {state.recents.map(({ path, name }) => (
            <button
              key={path}
              type="button"
              className="row recent"
              title={path}
              disabled={busy}
              onClick={() => open(() => velmora.code('openRecent', { path }))}
            >
              <Icon name="folder" size={16} />
              <span className="grow">
                <b>{name}</b>
                <span className="hint code">{path}</span>
              </span>
            </button>
          ))}
        </section>
        <CodingModels />
        <ul className="card code-features">
          {FEATURES.map(({ icon, keys, text }) => (
            <li key={text}>
              <Icon name={icon} size={16} />
              <KeyCombo keys={keys} />
              {text}
            </li>
          ))}
        </ul>
      </div>
    </div>
  )
}

interface NewProjectProps {
  readonly busy: boolean
  readonly onCreate: (project: { readonly name: string; readonly template: ProjectTemplate }) => void
}

function NewProject({ busy, onCreate }: NewProjectProps) {
  const [name, setName] = useState('')
  const [template, setTemplate] = useState<ProjectTemplate>('web')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (name.trim()) onCreate({ name: name.trim(), template })
  }
  return (
    <form className="card new-project" onSubmit={submit}>
      <h2>Start a new project</h2>
      <input
        className="text-field"
        aria-label="Project name"
        placeholder="Project name"
        maxLength={CODE_LIMITS.projectName}
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <RadioGroup
        className="templates"
        label="Template"
        value={template}
        options={TEMPLATES}
        onChange={setTemplate}
      >
        {({ label, icon }) => (
          <>
            <Icon name={icon} size={17} />
            {label}
          </>
        )}
      </RadioGroup>
      <button type="submit" className="button" disabled={busy || !name.trim()}>
        Create in “Velmora Projects”
      </button>
    </form>
  )
}

function CodingModels() {
  const ai = useAppValue('ai')
  if (ai && whyNoModel(ai)) return null
  const models = ai?.models.filter(
    ({ coding, variants }) => coding && variants.some(({ fit, installed }) => fit !== 'no' || installed),
  )
  if (!models?.length) return null
  return (
    <section className="card">
      <h2>Models for code</h2>
      {models.slice(0, 4).map(({ id, name, tradeoffs, variants }) => (
        <p key={id} className="code-model">
          <b>{name}</b>
          <span className="hint">
            {variants.some(variant => variant.installed)
              ? 'Installed'
              : tradeoffs.replace(/\.(?:\s.*)?$/s, '')}
          </span>
        </p>
      ))}
      <GetModel className="button small">Get coding models</GetModel>
    </section>
  )
}

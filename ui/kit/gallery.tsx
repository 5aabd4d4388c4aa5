/** Every widget in every state on one page, to look at while changing them: `npx vite ui`, then /kit/gallery.html. */
import '../styles/index.css'
import './gallery.css'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { ledsFor, PROVIDER_STATE_LABELS, STEP_STATE_LABELS, TASK_STATE_LABELS } from '../text/index.ts'
import {
  BarList,
  ChoiceCards,
  ConfirmButton,
  CopyButton,
  EmptyState,
  ErrorNote,
  Gauge,
  ICON_PATHS,
  Icon,
  IconButton,
  isIconName,
  KeyCombo,
  LedStrip,
  LineChart,
  Mark,
  ModalDialog,
  MoneyInput,
  Notice,
  Picture,
  ProgressBar,
  SegmentedControl,
  Select,
  SettingRow,
  Sparkline,
  StatusDot,
  StatusLabel,
  Switch,
  TabList,
  tabId,
} from './index.ts'
import { Markdown } from './markdown/Markdown.tsx'

function Gallery() {
  return (
    <main className="gallery">
      <h1 className="page-heading">Widgets</h1>
      <Buttons />
      <Fields />
      <Lamps />
      <Surfaces />
      <Lists />
      <Charts />
      <Text />
      <Icons />
    </main>
  )
}

function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section>
      <h2 className="section-heading">{title}</h2>
      {children}
    </section>
  )
}

function Buttons() {
  const kinds = ['primary', '', 'quiet', 'danger', 'danger confirm']
  const [dialog, setDialog] = useState(false)
  return (
    <Section title="Buttons">
      {['', 'small'].map(size => (
        <div className="actions" key={size}>
          {kinds.map(kind => (
            <button type="button" className={`button ${kind} ${size}`} key={kind}>
              {kind || 'outlined'}
            </button>
          ))}
        </div>
      ))}
      <div className="actions">
        {kinds.map(kind => (
          <button type="button" className={`button ${kind}`} key={kind} disabled>
            {kind || 'outlined'}
          </button>
        ))}
      </div>
      <div className="actions">
        <button type="button" className="button">
          <Icon name="download" size={16} /> Download
        </button>
        <button type="button" className="button primary">
          <span className="spinner" /> Starting…
        </button>
        <IconButton icon="search" label="Search" />
        <IconButton icon="sidebar" label="Fold" aria-expanded />
        <IconButton icon="gear" label="Settings" disabled />
        <CopyButton text="Velmora" label="Copy the name" />
        <button type="button" className="link">
          A link in text
        </button>
      </div>
      <div className="actions">
        <button type="button" className="chip">
          What’s new in Downloads
        </button>
        <button type="button" className="chip" aria-pressed>
          Chosen
        </button>
        <button type="button" className="chip" disabled>
          Not available
        </button>
        <span className="chip">
          notepad.exe
          <button type="button" className="chip-remove" aria-label="Remove notepad.exe">
            <Icon name="x" size={12} />
          </button>
        </span>
        <span className="badge">Code</span>
        <span className="badge">
          <StatusDot tone="attention" lit />2
        </span>
      </div>
      <ConfirmButton label="Remove…" confirmLabel="Delete" onConfirm={close => close()} />
      <button type="button" className="button" onClick={() => setDialog(true)}>
        Open a dialog
      </button>
      {dialog && (
        <ModalDialog label="Keyboard shortcuts" onClose={() => setDialog(false)}>
          <header className="dialog-head">
            <h2>Keyboard shortcuts</h2>
            <button type="button" className="button quiet small" onClick={() => setDialog(false)}>
              Close <kbd>Esc</kbd>
            </button>
          </header>
          <div className="dialog-body">
            <SettingRow
              label="Stop all automation"
              hint="Works everywhere on the computer"
              control={<KeyCombo keys={['Ctrl', 'Alt', 'Esc']} />}
            />
            <SettingRow label="New task" control={<KeyCombo keys={['Ctrl', 'N']} />} />
            <div className="actions">
              <button type="button" className="button primary">
                Download
              </button>
            </div>
          </div>
        </ModalDialog>
      )}
    </Section>
  )
}

const AGENTS = [
  { value: 'velmora', label: 'Velmora' },
  { value: 'research', label: 'Research assistant' },
]

function Fields() {
  const [agent, setAgent] = useState('velmora')
  const [choice, setChoice] = useState('guided')
  const [autonomy, setAutonomy] = useState('guided')
  const [on, setOn] = useState(true)
  const [limit, setLimit] = useState(2)
  return (
    <Section title="Fields">
      <label className="field">
        <span>Name</span>
        <input className="text-field" placeholder="Research assistant" />
        <span className="hint">A short name that says what it is for.</span>
      </label>
      <input className="text-field" aria-label="Wrong" aria-invalid defaultValue="not a number" />
      <input className="text-field" aria-label="Disabled" disabled defaultValue="Can’t be changed now" />
      <div className="search-field">
        <Icon name="search" size={15} />
        <input
          className="text-field"
          type="search"
          placeholder="Search settings"
          aria-label="Search settings"
        />
      </div>
      <div className="actions">
        <Select label="Agent" value={agent} options={AGENTS} onChange={setAgent} />
        <Select label="Unused agent" value="velmora" options={AGENTS} onChange={setAgent} disabled />
        <MoneyInput label="Limit" value={limit} range={[0.05, 100]} onChange={setLimit} />
      </div>
      <SegmentedControl
        label="How it works"
        value={choice}
        options={[
          { value: 'suggest', label: 'Suggest' },
          { value: 'guided', label: 'Guided' },
          { value: 'trusted', label: 'Trusted' },
        ]}
        onChange={setChoice}
      />
      <ChoiceCards
        label="Default autonomy"
        value={autonomy}
        options={[
          { value: 'suggest', title: 'Suggest', hint: 'Only looks and prepares plans or drafts.' },
          { value: 'guided', title: 'Guided', hint: 'Runs permitted steps; asks before the rest.' },
        ]}
        onChange={setAutonomy}
      />
      <div>
        <label className="check">
          <input type="checkbox" defaultChecked /> Tell me when it finishes
        </label>
        <label className="check">
          <input type="checkbox" /> Tell me when it fails or stops
        </label>
        <label className="check">
          <input type="radio" name="r" defaultChecked /> Website
        </label>
        <label className="check">
          <input type="radio" name="r" /> Node.js
        </label>
        <label className="check">
          <input type="checkbox" disabled /> Not available here
        </label>
      </div>
      <div>
        <SettingRow
          label="Keep running in the background"
          hint="Closing the window leaves Velmora in the tray."
          control={<Switch label="Keep running" checked={on} onChange={setOn} />}
        />
        <SettingRow
          label="Launch at login"
          control={<Switch label="Launch" checked={!on} onChange={value => setOn(!value)} />}
        />
        <SettingRow
          label="Not available"
          control={<Switch label="No" checked={false} disabled onChange={() => undefined} />}
        />
      </div>
    </Section>
  )
}

function Lamps() {
  const strip = ledsFor('running', [
    ...Array(9).fill({ state: 'succeeded' }),
    { state: 'failed' },
    { state: 'rejected' },
    { state: 'awaiting_approval' },
    { state: 'executing' },
  ])
  return (
    <Section title="Lamps">
      {[TASK_STATE_LABELS, STEP_STATE_LABELS, PROVIDER_STATE_LABELS].map((table, index) => (
        <div className="gallery-lamps" key={index}>
          {Object.entries(table).map(([state, info]) => (
            <StatusLabel info={info} key={state} />
          ))}
        </div>
      ))}
      <LedStrip leds={strip.leds} label="Progress" />
      <ProgressBar value={2} total={3} label="Downloaded" />
      <div className="actions">
        {(['idle', 'running', 'attention', 'off'] as const).map(state => (
          <Mark key={state} state={state} size={40} />
        ))}
        {(['idle', 'running', 'attention', 'off'] as const).map(state => (
          <Mark key={state} state={state} />
        ))}
      </div>
    </Section>
  )
}

const PAGE =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1280" height="720"><path fill="gray" d="M80 80h560v40H80z"/></svg>'

function Surfaces() {
  return (
    <Section title="Surfaces">
      <div className="card" data-tone="attention">
        <div className="actions">
          <StatusDot tone="attention" lit />
          <h3>Delete 2 duplicate invoices</h3>
          <span className="hint end">expires in 23 h</span>
        </div>
        <pre className="well">{'Downloads/invoice-0412 (1).pdf\nDownloads/invoice-0413 (1).pdf'}</pre>
        <div className="actions">
          <button type="button" className="button primary">
            Approve
          </button>
          <button type="button" className="button">
            Reject…
          </button>
          <span className="hint end">Deleting files always asks first.</span>
        </div>
      </div>
      <Picture source={PAGE} what="page" description="An empty page" />
    </Section>
  )
}

const TABS = [
  { id: 'now', label: 'Now' },
  { id: 'needs', label: 'Needs you' },
  { id: 'done', label: 'Done' },
] as const

function Tabs() {
  const [selected, select] = useState<(typeof TABS)[number]['id']>('now')
  return (
    <>
      <TabList label="Activity" tabs={TABS} selected={selected} onSelect={select} panelId="gallery-panel" />
      <p id="gallery-panel" role="tabpanel" aria-labelledby={tabId('gallery-panel', selected)}>
        What is {selected}
      </p>
    </>
  )
}

function Lists() {
  return (
    <Section title="Lists and notices">
      <div className="gallery-rail">
        <button type="button" className="row" aria-current="page">
          <Icon name="plus" /> <span className="grow">New task</span> <span className="hint">Ctrl N</span>
        </button>
        <button type="button" className="row">
          <Icon name="pulse" /> <span className="grow">Activity</span> <StatusDot tone="attention" lit />
        </button>
        <h3 className="group-label">Recent</h3>
        <button type="button" className="row">
          <span className="grow">Sort the invoices in Downloads by date and supplier</span>
          <StatusDot tone="live" lit pulse />
        </button>
      </div>
      <Tabs />
      {(['live', 'attention', 'ok', 'danger', 'idle'] as const).map(tone => (
        <Notice
          key={tone}
          tone={tone}
          actions={
            <button type="button" className="button small">
              Open
            </button>
          }
        >
          Velmora couldn’t reach Anthropic. Check your internet connection, then try again.
        </Notice>
      ))}
      <ErrorNote error="That folder has no velmora-plugin.json." />
      <details className="disclosure" open>
        <summary>How Velmora decided</summary>
        <p className="lede">Allowed — reading files in a folder that you granted needs no approval.</p>
      </details>
      <div className="menu">
        <button type="button" className="row">
          Rename…
        </button>
        <button type="button" className="row danger">
          Delete
        </button>
      </div>
      <div className="card">
        <EmptyState
          title="Nothing is running."
          action={
            <button type="button" className="button primary small">
              New task
            </button>
          }
        >
          Tasks you start show up here while they work, wait for you or pause.
        </EmptyState>
      </div>
    </Section>
  )
}

function Charts() {
  const times = Array.from({ length: 60 }, (_, index) => index * 2000)
  const wave = (phase: number, from = 0) =>
    times.map((_, index) => (index < from ? null : 45 + 30 * Math.sin(index / 6 + phase) + (index % 3) * 3))
  const percent = (value: number) => `${Math.round(value)}%`
  return (
    <Section title="Charts">
      <LineChart
        series={[
          { key: 'cpu', label: 'Processor', slot: 1, values: wave(0), format: percent },
          { key: 'gpu', label: 'Graphics card', slot: 2, values: wave(2, 12), format: percent },
          {
            key: 'tps',
            label: 'Tokens',
            slot: 3,
            values: wave(4),
            format: value => `${value.toFixed(1)} tok/s`,
          },
        ]}
        times={times}
        max={100}
        yLabels={['100%', '50%', '0%']}
      />
      <LineChart
        series={[{ key: 'cpu', label: 'Processor', slot: 1, values: [3], format: percent }]}
        times={[0]}
        max={100}
        yLabels={['100%', '50%', '0%']}
        height={90}
        empty="The first readings arrive in a few seconds."
      />
      <div className="gallery-spark">
        <Sparkline values={wave(0).slice(-24)} max={100} slot={1} label="Processor load" />
        <Sparkline values={wave(2).slice(-24)} max={100} slot={2} label="Graphics card load" />
      </div>
      <div className="actions">
        <Gauge value={33.6} label="Processor" sub="16 threads" slot={1} />
        <Gauge value={81} label="Graphics" slot={2} />
        <Gauge value={100} label="Memory" sub="31 of 31 GB" slot={3} />
        <Gauge value={null} label="Graphics" slot={2} />
      </div>
      <BarList
        label="Speeds"
        max={0}
        format={value => `${value} tok/s`}
        items={[
          { key: 'a', label: 'Qwen3.5 4B', value: 41, highlight: true },
          { key: 'b', label: 'Velmora', value: 68 },
          { key: 'c', label: 'A model with a very long name that has to be cut somewhere', value: 0 },
        ]}
      />
    </Section>
  )
}

const ANSWER = `I found **11 invoices** from *three* suppliers. I’ll put them into one folder per month and leave everything else where it is.

## What changed
- Created \`2026-04\`, \`2026-05\` and \`2026-06\`
- Moved 11 files; see [the list](https://example.com/list)

1. First
2. Second

### By supplier
| Supplier | Files | Total |
|---|---|---|
| Northwind | 5 | $1,204.00 |
| Contoso | 6 | $87.50 |

> Two files had the same content.

\`\`\`sh
mv ~/Downloads/invoice-0412.pdf ~/Documents/2026-04/ && echo "done -> ok"
\`\`\`
`

function Text() {
  return (
    <Section title="Text">
      <h2 className="page-heading">Sort the invoices in Downloads by date</h2>
      <p className="lede">Velmora keeps going in the tray, so tasks and schedules can finish.</p>
      <div className="figures">
        <span>$0.04 / $2.00</span>
        <span>12 steps</span>
        <span>1 min 20 s</span>
      </div>
      <dl className="terms">
        <dt>Applies to</dt>
        <dd className="code">Downloads/invoice-0412 (1).pdf</dd>
        <dt>Kind of action</dt>
        <dd>delete</dd>
      </dl>
      <Markdown text={ANSWER} />
    </Section>
  )
}

function Icons() {
  return (
    <Section title="Icons">
      <div className="gallery-icons">
        {Object.keys(ICON_PATHS)
          .filter(isIconName)
          .map(name => (
            <span key={name}>
              <Icon name={name} size={22} />
              {name}
            </span>
          ))}
      </div>
    </Section>
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Gallery />)

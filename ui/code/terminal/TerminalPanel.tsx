import {
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { failuresIn, fenced, type RunQuestion } from '../../../src/shared/bridge/index.ts'
import { shortcutKey } from '../../app/keys.ts'
import { ErrorNote, Icon, IconButton, StatusDot } from '../../kit/index.ts'
import { useUnsaved } from '../../store/unsaved.ts'
import { appStore } from '../../store/useAppStore.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import type { StatusInfo } from '../../text/index.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import { useTabInSight } from '../useTabInSight.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { AnsiOutput } from './AnsiOutput.tsx'
import { AskedText } from './AskedText.tsx'
import { collapseCarriageReturns, withoutSequences } from './ansi.ts'
import { editLine } from './editLine.ts'
import { appendOutput, textOf } from './output.ts'
import { changeRun, followRun, isRunning, type TerminalRun } from './runs.ts'
import { useCommandHistory } from './useCommandHistory.ts'

export interface TerminalHandle {
  run(command: string, label?: string): void
  /** Shows a run that the user has started elsewhere. */
  select(runId: string): void
  focus(): void
}

interface Props {
  readonly api: WorkbenchApi
  readonly shown: boolean
  readonly onHide: () => void
  readonly ref: Ref<TerminalHandle>
}

/** Stands for a run in which nothing runs yet: room for a new command beside the others. */
const NEW = ''

/** Every command of the open folder as a tab: those typed here, and those that panels, plug-ins and the agent start. */
export function TerminalPanel({ api, shown, onHide, ref }: Props) {
  const [runs, setRuns] = useState<readonly TerminalRun[]>([])
  const [selected, setSelected] = useState(NEW)
  const { error, attempt } = useAttempt()
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  const run = selected === NEW ? undefined : (runs.find(({ id }) => id === selected) ?? runs.at(-1))
  const busy = isRunning(run)
  // Nobody could stop it after a reload.
  useUnsaved(runs.some(isRunning))

  useEffect(
    () =>
      appStore.onAppEvent(event => {
        if (event.type !== 'code.run') return
        setRuns(now => followRun(now, event.event))
        // What the user types is for the program that they see.
        const isTyping = field.current?.value !== '' || field.current === document.activeElement
        if (event.event.t === 'start' && !isTyping) setSelected(event.event.runId)
        // What is typed already is for the program that they see.
        if (event.event.t === 'ask' && event.event.question)
          api.showTerminal(field.current?.value ? undefined : event.event.runId)
      }),
    [api],
  )
  const question = run?.question ?? null
  useLayoutEffect(() => {
    // Who writes elsewhere would write on in a hidden answer.
    const isFree = !document.activeElement?.matches('input, textarea, .editor')
    if (isFree && (question || document.activeElement === document.body)) field.current?.focus()
  }, [question])
  const start = (command: string, label?: string) =>
    attempt(async () => {
      const { runId } = await velmora.code('run', { command, ...(label !== undefined && { label }) })
      // Another program may have asked something meanwhile, and what is typed is for that one.
      setSelected(now => (now === selected ? runId : now))
    })
  useImperativeHandle(ref, () => ({
    run: (command, label) => void start(command, label),
    select: setSelected,
    focus: () => field.current?.focus(),
  }))

  const stop = () => run && ignoreFailure(velmora.code('kill', { runId: run.id }))
  const answer = (text: string) => {
    if (!run) return
    ignoreFailure(velmora.code('input', { runId: run.id, data: text }))
    // A program that reads from a pipe doesn't repeat what is typed.
    setRuns(now => changeRun(now, run.id, each => ({ ...each, output: appendOutput(each.output, text) })))
  }
  const tell = (text: string | null) => {
    if (run && question)
      void attempt(() => velmora.code('answer', { runId: run.id, questionId: question.id, text }))
  }
  const openNew = () => {
    setSelected(NEW)
    field.current?.focus()
  }
  const clear = () => setRuns(now => now.filter(isRunning))
  const enter = (text: string) => {
    if (busy) return answer(`${text}\n`)
    const command = text.trim()
    if (command === 'clear' || command === 'cls') clear()
    else void start(command)
  }
  const focusField = () => {
    if (document.getSelection()?.isCollapsed !== false) field.current?.focus({ preventScroll: true })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere leads to the field, as in every terminal
    <div className="terminal-panel" onMouseUp={focusField}>
      <div className="pane-head">
        <RunTabs runs={runs} selected={run?.id} onSelect={setSelected} />
        {busy && (
          <button type="button" className="button small quiet stop" onClick={stop}>
            <Icon name="stop" size={13} />
            Stop
          </button>
        )}
        {run && !busy && run.code !== 0 && (
          <button type="button" className="button small" onClick={() => api.askAi(fixRequest(run), 'agent')}>
            <Icon name="sparkle" size={15} />
            Fix with AI
          </button>
        )}
        {run && <IconButton icon="plus" label="New command" size={16} onClick={openNew} />}
        <IconButton icon="x" label="Clear" size={16} onClick={clear} />
        <IconButton
          icon="chevron-down"
          label="Hide the terminal"
          title="Hide (Ctrl+`)"
          size={16}
          onClick={onHide}
        />
      </div>
      {question?.draft != null ? (
        <AskedText key={question.id} ref={field} draft={question.draft} onAnswer={tell} />
      ) : (
        <>
          <RunOutput run={shown ? run : undefined} />
          <InputRow
            ref={field}
            busy={busy}
            question={question}
            onEnter={question ? tell : enter}
            onInterrupt={stop}
          />
        </>
      )}
      <ErrorNote error={error} />
    </div>
  )
}

function RunTabs({
  runs,
  selected,
  onSelect,
}: {
  readonly runs: readonly TerminalRun[]
  readonly selected: string | undefined
  readonly onSelect: (id: string) => void
}) {
  const strip = useRef<HTMLDivElement>(null)
  useTabInSight(strip, '[aria-selected="true"]', selected)
  if (runs.length === 0) return <strong className="grow">Terminal</strong>
  return (
    <div ref={strip} className="run-tabs grow" role="tablist" aria-label="Commands">
      {runs.map(run => (
        <button
          key={run.id}
          type="button"
          className="tab"
          role="tab"
          aria-selected={run.id === selected}
          title={run.command}
          onClick={() => onSelect(run.id)}
        >
          <StatusDot {...lampOf(run)} />
          {shorten(run.label)}
          <span className="hidden-text">{lampOf(run).label}</span>
        </button>
      ))}
    </div>
  )
}

function RunOutput({ run }: { readonly run: TerminalRun | undefined }) {
  const body = useRef<HTMLDivElement>(null)
  const [follows, setFollows] = useState(true)
  useLayoutEffect(() => {
    if (run && follows) body.current?.scrollTo({ top: body.current.scrollHeight })
  }, [run, follows])
  return (
    <div
      ref={body}
      className="terminal-body"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled from the keyboard
      tabIndex={0}
      role="log"
      aria-label="Output"
      aria-live="off"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        setFollows(scrollHeight - scrollTop - clientHeight < 30)
      }}
    >
      {run ? (
        <>
          <pre>❯ {run.command}</pre>
          <AnsiOutput output={run.output} onlyEnd={follows} />
          {run.code !== undefined && <pre data-fg={run.code === 0 ? 2 : 1}>{ending(run)}</pre>}
        </>
      ) : (
        <p className="hint">
          Type a command and press Enter — it runs in your shell in this folder. Tests, scripts and plugin
          commands open here too.
        </p>
      )}
    </div>
  )
}

interface InputRowProps {
  readonly busy: boolean
  readonly question: RunQuestion | null
  readonly onEnter: (text: string) => void
  readonly onInterrupt: () => void
  readonly ref: Ref<HTMLInputElement>
}

function InputRow({ busy, question, onEnter, onInterrupt, ref }: InputRowProps) {
  const [typed, setTyped] = useState('')
  // Apart from all else that is typed here, and gone with its question.
  const [answer, setAnswer] = useState({ to: question, text: '' })
  const text = question ? (answer.to === question ? answer.text : '') : typed
  const setText = (now: string) => (question ? setAnswer({ to: question, text: now }) : setTyped(now))
  const history = useCommandHistory()
  const browse = (by: 1 | -1) => {
    const command = history.step(by)
    if (command !== null) setText(command)
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, ctrlKey } = event
    if (key === 'Enter' && !event.nativeEvent.isComposing) {
      if (!busy && !text.trim()) return
      if (!busy) history.add(text)
      history.leave()
      setText('')
      onEnter(text)
    } else if (key === 'ArrowUp' && !busy) browse(1)
    else if (key === 'ArrowDown' && !busy) browse(-1)
    else if (shortcutKey(event) === 'c' && ctrlKey && busy && !hasSelection(event)) onInterrupt()
    else if (!editLine(event)) return
    event.preventDefault()
  }
  return (
    <div className="terminal-input" data-asks={question ? true : undefined}>
      <span aria-hidden>{busy ? '›' : '❯'}</span>
      <input
        ref={ref}
        type={question?.hidden ? 'password' : 'text'}
        value={text}
        {...wordsFor(busy, question)}
        spellCheck={false}
        autoComplete="off"
        onChange={event => setText(event.target.value)}
        onKeyDown={press}
      />
    </div>
  )
}

function wordsFor(busy: boolean, question: RunQuestion | null) {
  if (question) {
    const placeholder = question.hidden
      ? 'Type the answer and press Enter. It is hidden, and kept nowhere.'
      : 'Type the answer and press Enter.'
    return { 'aria-label': question.text.trim(), placeholder }
  }
  return busy
    ? { 'aria-label': 'Input for the running command', placeholder: 'Send input to the running command…' }
    : { 'aria-label': 'Command', placeholder: 'npm test, python main.py, git status…' }
}

/** In the page, or in the field itself, which keeps a selection of its own. */
function hasSelection({ target }: KeyboardEvent): boolean {
  const inField = target instanceof HTMLInputElement && target.selectionStart !== target.selectionEnd
  return inField || document.getSelection()?.isCollapsed === false
}

function lampOf({ code, question }: TerminalRun): StatusInfo {
  if (question) return { label: 'asks you', tone: 'attention', lit: true }
  if (code === undefined) return { label: 'running', tone: 'live', lit: true, pulse: true }
  return code === 0 ? { label: 'done', tone: 'ok' } : { label: 'failed', tone: 'danger' }
}

const shorten = (label: string) => (label.length > 28 ? `${label.slice(0, 27)}…` : label)

function ending({ code, ms }: TerminalRun): string {
  const how = code === 0 ? '✓ Done' : `✕ Exited with code ${code ?? '?'}`
  return ms === undefined ? how : `${how} in ${(ms / 1000).toFixed(1)} s`
}

const MOST_TO_FIX = 6000

function fixRequest({ code, command, output }: TerminalRun): string {
  const printed = withoutSequences(collapseCarriageReturns(textOf(output)))
  return `This command failed (exit code ${code}). Find the cause and fix it.\n\nCommand: ${command}\n\nOutput:\n${fenced(failuresIn(printed, MOST_TO_FIX))}`
}

import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import type { CodeState } from '../../../src/shared/bridge/index.ts'
import { focusHeading } from '../../app/useArrival.ts'
import { thrownMessage } from '../../text/index.ts'
import { type CodeAiHandle, CodeAiPanel } from '../assistant/CodeAiPanel.tsx'
import { InlineEdit } from '../assistant/InlineEdit.tsx'
import { EditorTabs } from '../files/EditorTabs.ts'
import { finishEdit, type InlineEditTarget, startEdit, textAround } from '../files/inlineEdits.ts'
import { KeptFiles } from '../files/KeptFiles.ts'
import { OpenFiles } from '../files/OpenFiles.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import { EmptyEditor } from '../panels/EmptyEditor.tsx'
import { QuickOpen } from '../panels/QuickOpen.tsx'
import { type TerminalHandle, TerminalPanel } from '../terminal/TerminalPanel.tsx'
import { useCodeModels } from '../useCodeModels.ts'
import { useCommandEnd } from '../useCommandEnd.ts'
import { useEvery } from '../useEvery.ts'
import { useQuestion } from '../useQuestion.tsx'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { ActivityBar } from './ActivityBar.tsx'
import { Breadcrumbs, ChangedBar, FileTabs, GoneBar, ProblemBar, ReviewBar } from './FileTabs.tsx'
import { Separator } from './Separator.tsx'
import { SidePanel } from './SidePanel.tsx'
import { StatusBar } from './StatusBar.tsx'
import { useCompletionSwitch, usePassingNotice, usePlugins } from './useEditorChoices.ts'
import { useFileSteps } from './useFileSteps.ts'
import { useHiddenPart } from './useHiddenPart.ts'
import { usePaneSizes } from './usePaneSizes.ts'
import { useSidePanel } from './useSidePanel.ts'
import { useWorkbenchKeys } from './useWorkbenchKeys.ts'
import { useWritingPlace } from './useWritingPlace.ts'

interface Props {
  readonly folder: CodeState
  readonly onState: (state: CodeState) => void
  /** False while another view covers this one, which goes on. */
  readonly visible: boolean
}

/** The open project: its files in an editor, with the panels, the terminal and the assistant around them. */
export function CodeWorkbench({ folder, onState, visible }: Props) {
  const [ask, choose, question] = useQuestion()
  const [notice, notify] = usePassingNotice()
  const [plugins, setPlugins] = usePlugins()
  const completion = useCompletionSwitch()
  const models = useCodeModels()
  const panes = usePaneSizes()
  const [isRepository, setIsRepository] = useState(folder.git)
  const [finding, setFinding] = useState(false)
  const [edited, setEdited] = useState<InlineEditTarget | null>(null)
  const [reloads, setReloads] = useState(0)
  const workbench = useRef<HTMLDivElement>(null)
  const editor = useRef<HTMLDivElement>(null)
  const terminalPanel = useRef<TerminalHandle>(null)
  const aiPanel = useRef<CodeAiHandle>(null)
  const searchField = useRef<HTMLInputElement>(null)
  const backToEditor = () => tabs.focus()
  const side = useSidePanel(workbench, { visible, backToEditor })
  const terminal = useHiddenPart(terminalPanel, { area: '.terminal', shownAtFirst: false, backToEditor })
  const ai = useHiddenPart(aiPanel, { area: '.code-ai', shownAtFirst: true, backToEditor })

  const [{ tabs, files, kept }] = useState(() => {
    const editorTabs: EditorTabs = new EditorTabs({
      onSave: () => editorTabs.active && void openFiles.save(editorTabs.active.path),
      // At once, since the next key is already meant for what opens.
      onInlineEdit: () => flushSync(() => setEdited(startEdit(editorTabs))),
      onAddToChat() {
        flushSync(ai.show)
        const path = editorTabs.active?.path
        if (path) aiPanel.current?.attach(path, editorTabs.selection() || null)
      },
      complete: (prefix, suffix) =>
        velmora.code('complete', { path: editorTabs.active?.path ?? '', prefix, suffix }).then(
          ({ text }) => text,
          () => '',
        ),
      completionOn: completion.isOn,
      mayFind: search =>
        velmora.code('tryPattern', search).then(
          () => true,
          error => {
            notify(thrownMessage(error))
            return false
          },
        ),
    })
    const onReloaded = () => setReloads(count => count + 1)
    const keptFiles = new KeptFiles(folder.root ?? '', editorTabs)
    const { restored } = keptFiles
    const openFiles = new OpenFiles({ tabs: editorTabs, ask, choose, notify, onReloaded, restored })
    return { tabs: editorTabs, files: openFiles, kept: keptFiles }
  })
  const [api] = useState<WorkbenchApi>(() => ({
    async open(path, line) {
      await files.open(path, line)
      side.clearEditor()
    },
    async review(path, proposed, original, label) {
      await files.review(path, proposed, original, label)
      side.clearEditor()
    },
    async look(path, original, label) {
      await files.look(path, original, label)
      side.clearEditor()
    },
    async propose(path, change, label) {
      await files.propose(path, change, label)
      side.clearEditor()
    },
    reloadIfClean: path => files.reloadIfClean(path),
    renamed: (from, to) => tabs.rename(from, to),
    followEdit: edit => files.followEdit(edit),
    activePath: () => tabs.active?.path ?? null,
    unsavedTexts: () =>
      tabs.files
        .filter(({ dirty, gone }) => dirty || gone)
        .map(({ path, state }) => ({ path, text: state.doc.toString() })),
    saveAll: () => files.saveAll(),
    selection: () => tabs.selection(),
    cursorLine: () => tabs.getPosition().line,
    async runInTerminal(command, label) {
      terminal.show()
      if (await files.saveAll()) terminalPanel.current?.run(command, label)
    },
    showTerminal(runId) {
      terminal.show()
      if (runId !== undefined) terminalPanel.current?.select(runId)
    },
    askAi(text, mode) {
      ai.show()
      aiPanel.current?.ask(text, mode)
    },
    writeToAi() {
      flushSync(ai.show)
      aiPanel.current?.focus()
    },
    confirm: ask,
  }))
  const open = useSyncExternalStore(tabs.subscribe, tabs.getTabs)
  const active = open.tabs.find(tab => tab.path === open.active)

  useLayoutEffect(focusHeading, [])
  useWritingPlace(workbench, { visible, backToEditor })
  useEffect(() => (editor.current ? tabs.mount(editor.current) : undefined), [tabs])
  useKeptFiles(kept, tabs)
  useFreshFiles(files, visible)

  const changeFolder = async (operation: 'openFolder' | 'openAround' | 'closeFolder') => {
    if (!(await files.mayCloseAll())) return
    const state = await velmora.code(operation)
    if (state.root !== folder.root) kept.forgetUnsaved()
    onState(state)
  }
  const activate = (path: string) => {
    files.activate(path)
    side.clearEditor()
  }
  const steps = useFileSteps(tabs, activate)
  const closeEdit = () => {
    setEdited(null)
    tabs.focus()
  }
  useWorkbenchKeys(visible, {
    goToFile: () => setFinding(true),
    goToTerminal: terminal.reach,
    goToAi: ai.reach,
    toggleSide: () => side.choose(side.shown ? null : 'files'),
    closeFile: () => active && void files.close(active.path),
    save: () => active && void files.save(active.path),
    search: () => {
      flushSync(() => side.choose('search'))
      searchField.current?.select()
    },
    goToLine: () => tabs.goToLine(),
    nextTab: () => steps.beside(1),
    previousTab: () => steps.beside(-1),
    recentFile: () => steps.recent(1),
    earlierFile: () => steps.recent(-1),
  })

  const { sizes } = panes
  const room: CSSProperties & Record<`--${string}`, string> = {
    '--side': side.shown ? `${sizes.side}px` : '0px',
    '--ai': ai.shown ? `${sizes.ai}px` : '0px',
    '--term': `${sizes.term}px`,
  }
  return (
    <>
      <h1 className="hidden-text">{folder.name}</h1>
      <div className="workbench-room">
        <div
          ref={workbench}
          className="workbench"
          data-theme={plugins.find(plugin => plugin.enabled && plugin.theme)?.theme ?? 'velmora'}
          data-ai={ai.shown || undefined}
          style={room}
        >
          <ActivityBar
            side={side.shown ? side.name : null}
            onSide={side.choose}
            terminal={terminal.shown}
            onTerminal={terminal.toggle}
            ai={ai.shown}
            onAi={ai.toggle}
          />
          {side.name && (
            <SidePanel
              name={side.name}
              shown={side.shown}
              folder={folder}
              api={api}
              activePath={open.active}
              reloads={reloads}
              visible={visible && side.shown}
              modelKey={models.chosen?.key}
              plugins={plugins}
              onPlugins={setPlugins}
              searchField={searchField}
              onRepository={setIsRepository}
              onOpenAround={() => changeFolder('openAround')}
              onOpenAnother={() => ignoreFailure(changeFolder('openFolder'))}
              onClose={() => ignoreFailure(changeFolder('closeFolder'))}
            >
              <Separator pane="side" label="Resize the side panel" panes={panes} />
            </SidePanel>
          )}
          <section className="code-main" aria-label="Editor">
            <FileTabs open={open} onActivate={activate} onClose={path => void files.close(path)} />
            {active && <Breadcrumbs path={active.path} />}
            {open.tabs.map(
              ({ path, problem }) =>
                problem && <ProblemBar key={path} problem={problem} onRetry={() => files.save(path)} />,
            )}
            {active?.gone && <GoneBar />}
            {active?.changedElsewhere && !active.gone && (
              <ChangedBar onCompare={() => void files.compare(active.path)} />
            )}
            {active?.review && (
              <ReviewBar
                tabs={tabs}
                label={active.review}
                onAccept={() => void files.save(active.path).then(() => tabs.focus())}
                onReject={() => void files.rejectAll().then(() => tabs.focus())}
              />
            )}
            {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same */}
            <div className="editor-area" onMouseUp={side.clearEditor}>
              <div ref={editor} className="editor" inert={!active} />
              {!active && <EmptyEditor onGoToFile={() => setFinding(true)} onAsk={api.writeToAi} />}
            </div>
            {edited && (
              <InlineEdit
                key={`${edited.path}:${edited.from}`}
                target={edited}
                modelKey={models.chosen?.key}
                around={() => textAround(tabs, edited.path)}
                onClose={closeEdit}
                onDone={code => {
                  if (tabs.active?.path !== edited.path) return null
                  const problem = finishEdit(tabs, files, edited, code)
                  if (problem === null) setEdited(null)
                  return problem
                }}
              />
            )}
            <div className="terminal" hidden={!terminal.shown}>
              <Separator pane="term" label="Resize the terminal" panes={panes} />
              <TerminalPanel ref={terminalPanel} api={api} shown={terminal.shown} onHide={terminal.toggle} />
            </div>
          </section>
          <aside className="code-ai" aria-label="AI" hidden={!ai.shown}>
            <Separator pane="ai" label="Resize the AI panel" panes={panes} />
            <CodeAiPanel ref={aiPanel} api={api} models={models} root={folder.root} openFile={open.active} />
          </aside>
          <StatusBar
            folder={folder}
            isRepository={isRepository}
            tabs={tabs}
            activePath={open.active}
            notice={notice}
            completion={completion.on}
            onCompletion={completion.toggle}
            models={models}
            visible={visible}
          />
        </div>
      </div>
      {finding && (
        <QuickOpen
          onClose={() => setFinding(false)}
          onOpen={async (path, line) => {
            await api.open(path, line)
            setFinding(false)
            tabs.focus()
          }}
        />
      )}
      {question}
    </>
  )
}

/** Opens what the last page had open, and keeps it for the next. */
function useKeptFiles(kept: KeptFiles, tabs: EditorTabs): void {
  useEffect(() => {
    let isGone = false
    let off = () => {}
    const follow = () => {
      if (isGone) return
      off = kept.follow()
      // Who has gone nowhere yet goes on where the cursor is.
      if (document.activeElement?.matches('body, h1')) tabs.focus()
    }
    kept
      .restore()
      .catch(() => {})
      .then(follow)
    return () => {
      isGone = true
      off()
    }
  }, [kept, tabs])
}

/** Whoever watches a file change sees it soon; the others are read when something has ended that may have changed them. */
const LOOK_EVERY_MS = 1_500

/** Takes in what commands and other programs have written: after each command, and when the user comes back. */
function useFreshFiles(files: OpenFiles, visible: boolean): void {
  useEvery(LOOK_EVERY_MS, visible, async () => {
    if (document.visibilityState === 'visible') await files.reloadActive()
  })
  useEffect(() => {
    const reload = () => void files.reloadClean()
    window.addEventListener('focus', reload)
    return () => window.removeEventListener('focus', reload)
  }, [files])
  useCommandEnd(() => void files.reloadClean())
}

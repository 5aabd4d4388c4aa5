import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { type ChatMode, CODE_LIMITS, fenced } from '../../../src/shared/bridge/index.ts'
import { IconButton } from '../../kit/index.ts'
import { GetModel } from '../../models/GetModel.tsx'
import { useDraft } from '../../store/drafts.ts'
import type { FollowedAnswer } from '../../store/followAnswer.ts'
import { keepChoice, readChoice } from '../../store/pageStorage.ts'
import { useUnsaved } from '../../store/unsaved.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { thrownMessage, tooLongNote } from '../../text/index.ts'
import type { CodeModels } from '../useCodeModels.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { Composer, type Draft } from './Composer.tsx'
import { type CodeAiMessage, followAnswerEvent, historyWith, newMessage } from './conversation.ts'
import { followAssistant } from './followAssistant.ts'
import { Message } from './Message.tsx'
import { ModelPicker } from './ModelPicker.tsx'
import { CodeAiEmpty, Talk } from './Talk.tsx'

export interface CodeAiHandle {
  /** Sends a text at once; dropped while an answer is under way. */
  ask(text: string, mode: ChatMode): void
  /** Puts a file, or a part of it, beside the next question. */
  attach(path: string, text: string | null): void
  focus(): void
}

interface Props {
  readonly api: WorkbenchApi
  readonly models: CodeModels
  /** The open project. */
  readonly root: string | null
  /** The file in the editor. */
  readonly openFile: string | null
  readonly ref: Ref<CodeAiHandle>
}

const MODE_KEY = 'velmora.code.mode'
const MODES: readonly { readonly mode: ChatMode; readonly label: string }[] = [
  { mode: 'ask', label: 'Ask' },
  { mode: 'agent', label: 'Agent' },
]
const EMPTY_DRAFT: Draft = { text: '', withOpenFile: true, files: [], selection: null }

/** The conversation with the code assistant, which answers questions or works in the project itself. */
export function CodeAiPanel({ api, models, root, openFile, ref }: Props) {
  const [mode, setMode] = useState<ChatMode>(() => (readChoice(MODE_KEY) === 'agent' ? 'agent' : 'ask'))
  const [autoRun, setAutoRun] = useState(false)
  const [conversation, setConversation] = useState<readonly CodeAiMessage[]>([])
  const [draft, setDraft, draftNow] = useDraft(`code-message/${root}`, EMPTY_DRAFT)
  const { error, setError, attempt } = useAttempt()
  const field = useRef<HTMLTextAreaElement>(null)
  const answer = useRef<FollowedAnswer>(null)
  const { chosen } = models
  useUnsaved(conversation.length > 0)

  // Nobody could stop it any more, or approve what it asks for.
  useEffect(() => () => answer.current?.cancel(), [])

  const changeMessage = useCallback((id: string, change: (message: CodeAiMessage) => CodeAiMessage) => {
    setConversation(now => now.map(message => (message.id === id ? change(message) : message)))
  }, [])
  const markUndone = useCallback(
    (id: string, path: string) =>
      changeMessage(id, message => ({
        ...message,
        edits: message.edits.map(edit => (edit.path === path ? { ...edit, undone: true } : edit)),
      })),
    [changeMessage],
  )
  const switchMode = (next: ChatMode) => {
    setMode(next)
    keepChoice(MODE_KEY, next)
  }

  const active = conversation.find(message => !message.done)
  const sendMessage = async (given?: string, inMode = mode) => {
    const typed = (given ?? draft.text).trim()
    if (!typed || active) return
    if (!chosen) return setError('Choose a model first (top of this panel).')
    setError(null)
    const path = draft.withOpenFile ? api.activePath() : null
    const files = [...(path ? [path] : []), ...draft.files.filter(each => each !== path)]
    const text = draft.selection
      ? `${typed}\n\nFrom ${draft.selection.path}:\n${fenced(draft.selection.text)}`
      : typed
    const tooLong = tooLongNote(text, CODE_LIMITS.message)
    if (tooLong) return setError(tooLong)
    const question = newMessage({ role: 'user', mode: inMode, text, context: files, done: true })
    const reply = newMessage({ role: 'assistant', mode: inMode })
    const selection = path ? api.selection().slice(0, CODE_LIMITS.message) : ''
    const input = {
      mode: inMode,
      messages: historyWith(conversation, question),
      model: chosen.key,
      context: {
        ...(path && { activeFile: path, cursorLine: api.cursorLine() }),
        ...(selection && { selection }),
        files,
      },
      autoRun,
    }
    setConversation([...conversation, question, reply])
    // What the user has begun to write outlasts a question that a button asks.
    setDraft({ ...draft, text: given === undefined ? '' : draft.text, selection: null })
    const followed = followAssistant(
      async () => {
        // The agent works on the disk, where it has to find what the user sees.
        if (inMode === 'agent') await api.saveAll()
        const unsaved = api.unsavedTexts()
        return velmora.code('chat', { ...input, context: { ...input.context, unsaved } })
      },
      event => {
        changeMessage(reply.id, message => followAnswerEvent(message, event))
        if (event.t === 'edit') void api.followEdit(event)
      },
    )
    answer.current = followed
    try {
      const chatId = await followed.started
      changeMessage(reply.id, message => ({ ...message, chatId }))
    } catch (refusal) {
      changeMessage(reply.id, message => ({ ...message, done: true, error: thrownMessage(refusal) }))
      // It never began, so one press sends it again.
      const now = draftNow()
      if (given === undefined && !now.text && !now.selection)
        setDraft({ ...now, text: draft.text, selection: draft.selection })
    }
  }

  useImperativeHandle(ref, () => ({
    ask(text, wanted) {
      switchMode(wanted)
      void sendMessage(text, wanted)
    },
    attach(path, text) {
      const now = draftNow()
      setDraft({
        ...now,
        ...(text === null
          ? { files: now.files.includes(path) ? now.files : [...now.files, path] }
          : { selection: { path, text: text.slice(0, CODE_LIMITS.message) } }),
      })
      field.current?.focus()
    },
    focus: () => field.current?.focus(),
  }))

  return (
    <>
      <div className="pane-head ai-head">
        <div className="ai-modes" role="tablist" aria-label="Mode">
          {MODES.map(each => (
            <button
              key={each.mode}
              type="button"
              className="tab"
              role="tab"
              aria-selected={mode === each.mode}
              onClick={() => switchMode(each.mode)}
            >
              {each.label}
            </button>
          ))}
        </div>
        <ModelPicker
          models={models.list}
          chosen={chosen}
          onChoose={model => void attempt(() => models.choose(model))}
        />
        <IconButton
          icon="plus"
          label="New chat"
          disabled={active !== undefined}
          onClick={() => {
            setConversation([])
            setDraft({ ...draftNow(), files: [] })
          }}
        />
      </div>
      <ModelNote models={models} />
      <Talk conversation={conversation}>
        {conversation.length === 0 && (
          <CodeAiEmpty
            mode={mode}
            fileOpen={openFile !== null}
            onIdea={idea => {
              // The idea itself goes away with the press.
              field.current?.focus()
              void sendMessage(idea)
            }}
          />
        )}
        {conversation.map(message => (
          <Message key={message.id} message={message} api={api} onUndone={markUndone} />
        ))}
      </Talk>
      <Composer
        mode={mode}
        draft={draft}
        onChange={change => setDraft({ ...draftNow(), ...change })}
        openFile={openFile}
        autoRun={autoRun}
        onAutoRun={setAutoRun}
        canSend={draft.text.trim() !== '' && !active}
        onSend={() => void sendMessage()}
        onStop={active?.chatId ? () => answer.current?.cancel() : null}
        error={error}
        field={field}
      />
    </>
  )
}

function ModelNote({ models: { list, chosen, starting } }: { readonly models: CodeModels }) {
  if (chosen?.source === 'local' && !chosen.running) {
    return (
      <p className="ai-note">
        {starting
          ? `Starting ${chosen.label} next to your other models… it answers as soon as it is loaded.`
          : `${chosen.label} starts with your first question.`}
      </p>
    )
  }
  if (list.some(model => model.source === 'local')) return null
  return (
    <p className="ai-note">
      No model on this computer yet. <GetModel className="link">Get a coding model</GetModel>
    </p>
  )
}

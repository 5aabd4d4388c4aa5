import { memo, useCallback } from 'react'
import { type CodeToolStep, proposedText } from '../../../src/shared/bridge/index.ts'
import { CutNote, ErrorNote } from '../../kit/index.ts'
import { type CodeBlockRenderer, Markdown } from '../../kit/markdown/Markdown.tsx'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { nameOf } from '../files/paths.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { ChangedFiles } from './ChangedFiles.tsx'
import { CodeBlock } from './CodeBlock.tsx'
import type { CodeAiMessage } from './conversation.ts'
import { ToolRow } from './ToolRow.tsx'

interface Props {
  readonly message: CodeAiMessage
  readonly api: WorkbenchApi
  /** The user took back what this answer did to a file. */
  readonly onUndone: (messageId: string, path: string) => void
}

/** Drawn again only when it changes, since answers arrive in many small pieces. */
export const Message = memo(function Message({ message, api, onUndone }: Props) {
  return message.role === 'user' ? (
    <Question message={message} />
  ) : (
    <Answer message={message} api={api} onUndone={onUndone} />
  )
})

function Question({ message: { text, context } }: { readonly message: CodeAiMessage }) {
  return (
    <div className="ask-turn">
      <Markdown className="bubble" text={text} codeBlock={plainBlock} />
      {context.length > 0 && (
        <div className="turn-files">
          {context.map(path => (
            <span key={path} className="chip file-chip" title={path}>
              <FileGlyph name={path} />
              <span className="grow">{nameOf(path)}</span>
            </span>
          ))}
        </div>
      )}
    </div>
  )
}

function Answer({ message, api, onUndone }: Props) {
  const { id, text, reasoning, tools, edits, chatId, done, error, cut, meta, knows, waiting } = message
  const codeBlock = useCallback<CodeBlockRenderer>(
    (info, code, closed) => (
      <CodeBlock
        info={info}
        code={code}
        // An open fence looks like a whole file.
        onApply={
          done && closed
            ? async block => {
                const { path } = await velmora.code('locate', { path: block.path })
                const knowsFile = knows.includes(path)
                const change = (present: string | null) =>
                  proposedText(present, { ...block, path, knowsFile })
                await api.propose(path, change, 'Proposed by the AI')
              }
            : undefined
        }
      />
    ),
    [api, done, knows],
  )
  const asked = tools.filter(isAsked)
  const steps = tools.filter(tool => !isAsked(tool))
  // Between two steps nothing else would move, and the answer would look finished.
  const isThinking =
    !done && !waiting && asked.length === 0 && !steps.some(({ state }) => state === 'running')
  return (
    <div className="answer">
      {(reasoning || steps.length > 0) && (
        <div className="steps">
          {reasoning && (
            <details className="disclosure">
              <summary>{text || done ? 'Thought it through' : 'Thinking…'}</summary>
              <p className="reasoning">{reasoning.trim()}</p>
            </details>
          )}
          {steps.map(tool => (
            <ToolRow key={tool.id} tool={tool} chatId={chatId} api={api} />
          ))}
        </div>
      )}
      {text && <Markdown text={text} codeBlock={codeBlock} />}
      {edits.length > 0 && (
        <ChangedFiles chatId={chatId} files={edits} api={api} onUndone={path => onUndone(id, path)} />
      )}
      {/* At the end, which stays in sight. */}
      {asked.map(tool => (
        <ToolRow key={tool.id} tool={tool} chatId={chatId} api={api} />
      ))}
      {isThinking && <WritingDots />}
      {waiting && (
        <p className="hint" role="status">
          {waiting} Trying again by itself…
        </p>
      )}
      <ErrorNote error={error} />
      {cut && <CutNote />}
      {meta && <p className="turn-meta">{meta}</p>}
    </div>
  )
}

function isAsked({ state }: CodeToolStep): boolean {
  return state === 'needs_approval'
}

function WritingDots() {
  return (
    <span className="writing-dots" role="img" aria-label="Writing">
      <i />
      <i />
      <i />
    </span>
  )
}

const plainBlock: CodeBlockRenderer = (info, code) => <CodeBlock info={info} code={code} />

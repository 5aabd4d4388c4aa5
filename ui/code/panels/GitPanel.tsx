import { useRef, useState } from 'react'
import type {
  ChangeStatus,
  CodeAnswer,
  CodeState,
  GitStatus,
  ProjectAround,
} from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, singlePress } from '../../kit/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { useAction } from '../../store/useAction.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { thrownMessage } from '../../text/index.ts'
import { useCommitWriter } from '../assistant/useCommitWriter.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { FileName } from '../files/FileName.tsx'
import { ignoreFailure } from '../ignoreFailure.ts'
import { useCommandEnd } from '../useCommandEnd.ts'
import { useEvery } from '../useEvery.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { askForTrust } from './askForTrust.ts'
import { LongList } from './LongList.tsx'

interface Props {
  readonly api: WorkbenchApi
  readonly folder: CodeState
  readonly visible: boolean
  /** Writes a commit message. */
  readonly modelKey: string | undefined
  /** Hears whether the folder is a git repository now. */
  readonly onRepository: (isRepository: boolean) => void
  /** Opens the project whose repository the folder belongs to. */
  readonly onOpenAround: () => Promise<void>
}

const POLL_MS = 5000
const LONG_MS = 1500

const GIT_LETTERS: Readonly<Record<ChangeStatus, string>> = {
  modified: 'M',
  added: 'A',
  deleted: 'D',
  renamed: 'R',
  untracked: 'U',
  conflict: '!',
}

/** What git knows of the open folder. */
export function GitPanel({ onRepository, onOpenAround, ...props }: Props) {
  const { api, visible } = props
  const [git, setGit] = useState<CodeAnswer<'git'>>()
  const looks = useRef(0)
  const look = async () => {
    looks.current += 1
    const own = looks.current
    const found = await velmora.code('git').catch(error => ({ problem: thrownMessage(error) }))
    // What was asked for last is true.
    if (own !== looks.current) return
    setGit(found)
    onRepository(!('partOf' in found))
  }
  useEvery(POLL_MS, visible, look)
  useCommandEnd(() => void look())
  if (!git) return null
  if ('partOf' in git) return <NoRepositoryYet api={api} around={git.partOf} onOpen={onOpenAround} />
  const found = 'problem' in git ? { status: null, problem: git.problem } : { status: git, problem: null }
  return <Changes {...props} {...found} onStatus={setGit} />
}

interface NoRepositoryProps {
  readonly api: WorkbenchApi
  readonly around: ProjectAround | null
  readonly onOpen: () => Promise<void>
}

function NoRepositoryYet({ api, around, onOpen }: NoRepositoryProps) {
  const { busy, error, act } = useAction()
  return (
    <div className="pane-empty" {...singlePress}>
      <Icon name="branch" size={22} />
      {around ? (
        <>
          <p title={around.path}>
            {around.hasFiles
              ? `This folder is a part of “${around.name}”, which has the git repository.`
              : `This folder lies in the git repository of “${around.name}”, which has none of its files yet.`}
          </p>
          <button type="button" className="button small" disabled={busy} onClick={() => act(onOpen)}>
            Open “{around.name}”
          </button>
        </>
      ) : (
        <p>This folder is not a git repository.</p>
      )}
      {/* Inside another project's files, a second repository would only hide them from the first. */}
      {!around?.hasFiles && (
        <button
          type="button"
          className={`button small ${around ? 'quiet' : ''}`}
          onClick={() => api.runInTerminal('git init', 'git init')}
        >
          {around ? 'Initialise git here' : 'Initialise git'}
        </button>
      )}
      <ErrorNote error={error} />
    </div>
  )
}

interface ChangesProps extends Pick<Props, 'api' | 'folder' | 'modelKey'> {
  readonly status: GitStatus | null
  /** Why there is none. */
  readonly problem: string | null
  readonly onStatus: (status: GitStatus) => void
}

/** The uncommitted changes, each to be looked through, and the commit that takes them all. */
function Changes({ api, folder, modelKey, status, problem, onStatus }: ChangesProps) {
  const [message, setMessage, messageNow] = useDraft(`commit/${folder.root}`, '')
  const { error, setError, attempt } = useAttempt()
  const { busy, act } = useAction(attempt)
  const writer = useCommitWriter(message, setMessage, setError)
  const changes = status?.changes ?? []
  const commit = () =>
    act(async () => {
      // What is committed is what the user sees.
      if (!(await api.saveAll())) return
      const text = message.trim()
      const answer = await askForTrust(read => commitAll(text, api, read), 'Run and commit', api)
      if (answer === undefined) return
      if (answer) onStatus(answer)
      // The next one may have been begun meanwhile.
      if (messageNow() === message) setMessage('')
    })
  return (
    <>
      <div className="pane-form">
        <p className="branch-line">
          <Icon name="branch" size={15} />
          <span className="grow" title={status?.branch ?? undefined}>
            {status?.branch ?? '…'}
          </span>
          {status && (status.ahead > 0 || status.behind > 0) && (
            <span className="hint">
              {' '}
              ↑{status.ahead} ↓{status.behind}
            </span>
          )}
        </p>
        <textarea
          data-kept
          className="text-field commit-message"
          rows={2}
          placeholder="Commit message"
          aria-label="Commit message"
          value={message}
          onChange={event => setMessage(event.target.value)}
        />
        <div className="actions commit-actions">
          <button
            type="button"
            className="button small primary"
            disabled={busy || writer.stop !== null || !message.trim() || changes.length === 0}
            onClick={commit}
          >
            Commit all
          </button>
          <button
            type="button"
            className="button small quiet"
            disabled={changes.length === 0}
            onClick={writer.stop ?? (() => writer.write(modelKey))}
          >
            <Icon name={writer.stop ? 'stop' : 'sparkle'} size={14} />
            {writer.stop ? 'Stop' : 'Write message'}
          </button>
        </div>
        <ErrorNote error={error ?? problem} />
        <h3 className="group-label">Changes {status && <span className="count">{changes.length}</span>}</h3>
      </div>
      {status && changes.length === 0 ? (
        <div className="pane-list">
          <p className="hint">Nothing to commit.</p>
        </div>
      ) : (
        <LongList
          className="pane-list"
          rows={changes}
          idOf={idOf}
          draw={change => <Change {...change} api={api} />}
        />
      )}
    </>
  )
}

async function commitAll(message: string, api: Props['api'], read?: string) {
  // The project's hooks may take minutes. There they can be seen at work, and stopped.
  const late = setTimeout(() => api.showTerminal(), LONG_MS)
  try {
    return await velmora.code('gitCommit', { message, ...(read !== undefined && { read }) })
  } finally {
    clearTimeout(late)
  }
}

type GitChange = GitStatus['changes'][number]

const idOf = ({ path }: GitChange) => path

function Change({ path, status, api }: GitChange & Pick<Props, 'api'>) {
  return (
    <button
      type="button"
      className="row git-change"
      title={`${path}: ${status}`}
      onClick={() => ignoreFailure(openChange(path, status, api))}
    >
      <FileGlyph name={path} />
      <FileName path={path} />
      <span className="git-letter" data-status={status}>
        {GIT_LETTERS[status]}
      </span>
    </button>
  )
}

/** Shows the file against its last commit; null stands for a file that was never committed under this name. */
async function openChange(path: string, status: ChangeStatus, api: WorkbenchApi): Promise<void> {
  if (status === 'deleted') return
  const original = await velmora.code('gitOriginal', { path }).then(
    ({ content }) => content,
    () => null,
  )
  await api.look(path, original, 'Changes since the last commit')
}

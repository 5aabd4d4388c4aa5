import { useState } from 'react'
import { ErrorNote, Icon } from '../kit/index.ts'
import { useAttempt } from '../store/useAttempt.ts'

interface OpenPageProps {
  readonly taskId: string
  readonly address: string
  /** The question can't be answered by what is done there alone. */
  readonly hasChoice: boolean
}

/** The way to the page that a question came up on: the user can sign in there, and the agent goes on. */
export function OpenPage({ taskId, address, hasChoice }: OpenPageProps) {
  const { error, attempt } = useAttempt()
  const [isOpen, setIsOpen] = useState(false)
  const open = () =>
    attempt(async () => {
      setIsOpen(true)
      // Until its window is closed; pressed again, it comes to the front.
      await velmora.openQuestionPage(taskId).finally(() => setIsOpen(false))
    })
  return (
    <>
      <div className="open-page">
        <button type="button" className="button" onClick={open}>
          <Icon name="external" size={14} />
          Open the page
        </button>
        <p className="hint" role="status">
          {isOpen ? (
            `It is open in a window. When you are done there, close it${hasChoice ? ' and answer here' : ': the agent then goes on'}.`
          ) : (
            <>
              Look at <span className="code">{URL.parse(address)?.host ?? address}</span> yourself, or sign in
              there. The agent never sees what you type.
            </>
          )}
        </p>
      </div>
      <ErrorNote error={error} />
    </>
  )
}

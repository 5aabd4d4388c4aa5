import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { showWhole } from '../kit/index.ts'
import { actionClassWord, formatWhen } from '../text/index.ts'

/** What few need to know before they decide. */
export function ApprovalDetails({ id, approval }: { readonly id: string; readonly approval: ApprovalView }) {
  const { action, requestedAt } = approval
  const { tool, class: actionClass, digest } = action
  return (
    <dl ref={showWhole} id={id} className="terms approval-details">
      <dt>Kind of action</dt>
      <dd>
        {actionClassWord(actionClass)}, with the tool <span className="code">{tool}</span>
      </dd>
      <dt>Approval covers</dt>
      <dd>
        This exact action, once. If anything in it changes, Velmora asks again.
        <div className="code" title={digest}>
          sha256 {digest.slice(0, 12)}…
        </div>
      </dd>
      <dt>Asked</dt>
      <dd>{formatWhen(requestedAt)}</dd>
    </dl>
  )
}

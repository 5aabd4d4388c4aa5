import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { showWhole } from '../kit/index.ts'
import { SettingsLink } from '../manage/settings/SettingsLink.tsx'
import { actionClassWord, formatWhen } from '../text/index.ts'

/** What few need to know before they decide. */
export function ApprovalDetails({ id, approval }: { readonly id: string; readonly approval: ApprovalView }) {
  const { action, grantTargets, requestedAt } = approval
  const { tool, class: actionClass, digest } = action
  return (
    <dl ref={showWhole} id={id} className="terms approval-details">
      <dt>Kind of action</dt>
      <dd>
        {actionClassWord(actionClass)}, with the tool <span className="code">{tool}</span>
      </dd>
      <dt>Approval covers</dt>
      <dd>
        This step as it is shown here. If anything in it changes, Velmora asks again.
        <div className="code" title={digest}>
          sha256 {digest.slice(0, 12)}…
        </div>
      </dd>
      {grantTargets.length > 0 && (
        <>
          <dt>Always allow</dt>
          <dd>
            Opens <span className="code">{grantTargets.map(({ value }) => value).join(', ')}</span> in every
            conversation, until you remove it in <SettingsLink section="permissions" />.
          </dd>
        </>
      )}
      <dt>Asked</dt>
      <dd>{formatWhen(requestedAt)}</dd>
    </dl>
  )
}

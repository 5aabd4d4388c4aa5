import type { ReactNode } from 'react'
import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { actionClassWord } from '../text/index.ts'

const REASON_START = 'Why Velmora is asking: '
/** An option of a command, which browsers would break after its first dash. */
const OPTION = /(?<=\s)(--?\w\S*)/

/** What exactly an approval would allow. */
export function ApprovalTerms({ approval }: { readonly approval: ApprovalView }) {
  const { action, grantTargets } = approval
  const { tool, class: actionClass, targets, reversible, needsForeground, digest } = action
  return (
    <dl className="terms approval-terms">
      <dt>Exactly this</dt>
      <dd>
        <Preview text={approval.preview} />
      </dd>
      {targets.length > 0 && (
        <>
          <dt>Applies to</dt>
          <dd className="targets">
            {targets.map((target, index) => (
              <div key={index}>
                <span>{target.kind}</span> <span className="code">{target.value}</span>
              </div>
            ))}
          </dd>
        </>
      )}
      <dt>Kind of action</dt>
      <dd>
        <div>{actionClassWord(actionClass)}</div>
        <div className="hint">
          Tool <span className="code">{tool}</span>
        </div>
      </dd>
      {(!reversible || needsForeground) && (
        <>
          <dt>Risk</dt>
          <dd className="risk">
            {!reversible && <div>It may not be possible to undo this.</div>}
            {needsForeground && <div>It takes the mouse and keyboard while it runs.</div>}
          </dd>
        </>
      )}
      <dt>Approval covers</dt>
      <dd>
        <div>This exact action, once. If anything in it changes, Velmora asks again.</div>
        {grantTargets.length > 0 && (
          <div>
            Until this task ends, it may also use <GrantedNames targets={grantTargets} />, with everything
            inside, without asking again.
          </div>
        )}
        <div className="hint code" title={digest}>
          sha256 {digest.slice(0, 12)}…
        </div>
      </dd>
    </dl>
  )
}

export function GrantedNames({ targets }: { readonly targets: ApprovalView['grantTargets'] }) {
  return <span className="code">{targets.map(target => target.value).join(', ')}</span>
}

/** The text as it is stored; why Velmora asks, at its end, stays in sight however long the rest is. */
function Preview({ text }: { readonly text: string }) {
  const reason = text.lastIndexOf(`\n${REASON_START}`) + 1 || text.length
  return (
    <pre className="well">
      <span className="asks-for">{text.slice(0, reason).split(OPTION).map(keepWhole)}</span>
      {reason < text.length && <span className="asks-because">{text.slice(reason)}</span>}
    </pre>
  )
}

/** Of what `split` gives for one group, every second part is a match. */
function keepWhole(part: string, index: number): ReactNode {
  return index % 2 === 0 ? part : <span key={index}>{part}</span>
}

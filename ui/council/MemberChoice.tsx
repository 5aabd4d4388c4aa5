import type { CouncilOption } from '../../src/shared/bridge/index.ts'
import { Icon } from '../kit/index.ts'
import { GetModel } from '../models/GetModel.tsx'
import type { Members } from './useMembers.ts'

/** Everybody who could take part, and what the council makes of those who were chosen. */
export function MemberChoice({ members, debates }: { readonly members: Members; readonly debates: boolean }) {
  const { options, seated, isChosen, toggle } = members
  return (
    <section aria-label="Who sits on the council">
      <h2 className="section-heading">Members</h2>
      <div className="members">
        {options.map(({ key, label, available, reason }) => (
          <button
            key={key}
            type="button"
            className="chip"
            title={reason ?? undefined}
            aria-pressed={isChosen(key)}
            disabled={!available}
            onClick={() => toggle(key)}
          >
            <Icon name={!available ? 'lock' : isChosen(key) ? 'check' : 'plus'} size={13} />
            <span className="grow">{label}</span>
          </button>
        ))}
      </div>
      {options.length > 0 && <p className="hint">{hint(options, seated.length, debates)}</p>}
    </section>
  )
}

function hint(options: readonly CouncilOption[], seated: number, debates: boolean) {
  if (!options.some(({ available }) => available)) {
    return (
      <>
        Load a model in Models (or add your Anthropic key in Settings) to convene a council.{' '}
        <GetModel className="link">Open Models</GetModel>
      </>
    )
  }
  if (seated === 1)
    return 'With one model, the council seats three perspectives on it: an analyst, a skeptic and a pragmatist.'
  return debates
    ? 'Each model answers on its own, then reads the others and improves its answer, then you get one verdict. Quick skips the reading step.'
    : 'Each model answers on its own, then you get one verdict.'
}

import type { ProfileFact, Suggestion } from '@velmora/core/types'
import { ErrorNote, singlePress } from '../kit/index.ts'
import { SettingsLink } from '../manage/settings/SettingsLink.tsx'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { useAction } from '../store/useAction.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { useReload } from '../store/useReload.ts'
import { DiscoveryQuestions } from './DiscoveryQuestions.tsx'
import { ProfileFactRow } from './ProfileFactRow.tsx'
import { SuggestionCard } from './SuggestionCard.tsx'
import { DISCOVERY_CHANGES, useDiscovery } from './useDiscovery.ts'

/** What Velmora knows about the user's work, what it would like to know, and what it could do. */
export function WorkProfile() {
  const questions = useDiscovery()
  const { value: profile, error } = useReload(() => velmora.listProfile(), DISCOVERY_CHANGES)
  const leavesComputer = runsOnOwnKey(useAppStore().account)
  return (
    <div className="work-profile">
      <p className="hint">
        Everything here stays on this computer{leavesComputer && ' until you ask the model for more ideas'}.
        Edit or delete anything. Velmora does not watch what you do unless you turn on “Learn from how I work”
        in <SettingsLink section="privacy" />.
      </p>
      <DiscoveryQuestions questions={questions} />
      <Facts facts={profile?.facts} />
      <Suggestions
        suggestions={profile?.suggestions ?? []}
        loadError={error}
        leavesComputer={leavesComputer}
      />
    </div>
  )
}

function Facts({ facts }: { readonly facts: readonly ProfileFact[] | undefined }) {
  return (
    <section aria-label="Profile">
      <h3 className="section-heading">What Velmora knows</h3>
      {!facts && <p className="hint">Loading…</p>}
      {facts?.length === 0 && <p className="hint">Nothing yet — answer a question above.</p>}
      <ul className="profile-facts" {...singlePress}>
        {facts?.map(fact => (
          <ProfileFactRow key={fact.id} fact={fact} />
        ))}
      </ul>
    </section>
  )
}

function Suggestions({
  suggestions,
  loadError,
  leavesComputer,
}: {
  readonly suggestions: readonly Suggestion[]
  readonly loadError: string | null
  /** Whether the model that has the ideas is Anthropic's. */
  readonly leavesComputer: boolean
}) {
  const { busy, error, act } = useAction()
  return (
    <section aria-label="Suggestions">
      <div className="suggestions-head">
        <h3 className="section-heading">Suggested automations</h3>
        <button
          type="button"
          className="button small"
          disabled={busy}
          onClick={() => act(() => velmora.suggestWithModel())}
        >
          {busy ? 'Thinking…' : 'More ideas from the model'}
        </button>
      </div>
      <p className="hint">
        Ranked by how much time they could save and how often, against the effort to set up and the risk. Each
        one runs once while you watch before it can run on its own.
      </p>
      <p className="hint">
        {leavesComputer
          ? '“More ideas from the model” sends what stands under “What Velmora knows” to Anthropic, with your key. “Keep out of” is never sent.'
          : '“More ideas from the model” asks the model on this computer, so nothing is sent anywhere.'}
      </p>
      <ErrorNote error={error ?? loadError} />
      {suggestions.length === 0 && <p className="hint">No suggestions yet.</p>}
      {suggestions.toSorted(byUse).map(suggestion => (
        <SuggestionCard key={suggestion.id} suggestion={suggestion} />
      ))}
    </section>
  )
}

/** What is still proposed comes first, and of two alike the more useful one. */
function byUse(a: Suggestion, b: Suggestion): number {
  if (a.status === b.status) return b.score - a.score
  return Number(b.status === 'proposed') - Number(a.status === 'proposed')
}

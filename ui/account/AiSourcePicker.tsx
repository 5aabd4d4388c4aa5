import './account.css'
import type { AiSource } from '../../src/shared/bridge/index.ts'
import { type Choice, ChoiceCards, ErrorNote } from '../kit/index.ts'
import { storageName } from '../store/storageName.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'

const TITLE = 'Where the agent’s model runs'

/** Chooses between a model on this computer and the user's own key. Empty until the account status is known. */
export function AiSourcePicker() {
  const snapshot = useAppStore()
  const { error, attempt } = useAttempt()
  const { account } = snapshot
  if (!account) return null

  const storage = storageName(snapshot, 'Windows protected storage')
  const options: readonly Choice<AiSource>[] = [
    {
      value: 'local',
      title: 'A model on this computer',
      hint: 'Free and private: nothing leaves this computer. Download and start one in Models. Larger models do the work better; small ones struggle with long tasks.',
    },
    {
      value: 'byok',
      title: 'Your own Anthropic key',
      hint: account.byokSet
        ? `Billed by Anthropic to your key, which stays in ${storage}.`
        : `Best results. Add a key below; it stays in ${storage} and Anthropic bills you directly.`,
    },
  ]
  const choose = (source: AiSource) =>
    attempt(async () => appStore.setAccount(await velmora.setAiSource(source)))
  return (
    <div className="ai-source">
      <div className="setting-label" aria-hidden>
        {TITLE}
      </div>
      <ChoiceCards label={TITLE} value={account.aiSource} options={options} onChange={choose} />
      <ErrorNote error={error} />
      <p className="hint">
        Switching never moves your key anywhere, and Velmora never falls back from one to the other on its
        own. With your own key, what you send is seen by Anthropic; a model on this computer sees it only
        here. The end-to-end encryption is for commands between your devices.
      </p>
    </div>
  )
}

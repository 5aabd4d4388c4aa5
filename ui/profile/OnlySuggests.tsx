import type { ProfileTopic } from '@velmora/core/types'
import { SettingsLink } from '../manage/settings/SettingsLink.tsx'
import type { SettingsSectionId } from '../manage/settings/settingsSections.ts'

/** What sounds like an order, and where the user can really give it. */
const ORDERS: Readonly<Partial<Record<ProfileTopic, readonly [what: string, section: SettingsSectionId]>>> = {
  never_without_asking: ['What Velmora may use without asking', 'permissions'],
  privacy: ['What Velmora may use without asking', 'permissions'],
  cost: ['What Velmora may spend', 'autonomy'],
}

/** Says of an answer that it binds nobody, where the user could rely on it. */
export function OnlySuggests({ topic }: { readonly topic: ProfileTopic }) {
  const order = ORDERS[topic]
  if (!order) return null
  const [what, section] = order
  return (
    <p className="hint">
      The answer only shapes suggestions. {what} is set in <SettingsLink section={section} />.
    </p>
  )
}

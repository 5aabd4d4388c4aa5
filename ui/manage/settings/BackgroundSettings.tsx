import { SettingsPanel } from './SettingsPanel.tsx'

/** All that it holds is on or off. */
export function BackgroundSettings() {
  return (
    <SettingsPanel
      title="Background & startup"
      lede="What happens when you close the window, and when you sign in."
    />
  )
}

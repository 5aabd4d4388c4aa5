/**
 * The settings that are on or off, with what the page calls them. A new one takes its entry here and its text in the
 * page's `SWITCH_TEXTS`: it is then checked, stored, drawn and found.
 */
export const SWITCHES = {
  keepRunningInBackground: { label: 'Keep running in the background', initially: true },
  launchAtLogin: { label: 'Launch at login', initially: false },
}
export type SwitchName = keyof typeof SWITCHES
export type Switches = Readonly<Record<SwitchName, boolean>>

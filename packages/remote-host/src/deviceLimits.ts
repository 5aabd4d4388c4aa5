/** How much may be entered about devices and the way to them, in characters. */
export const DEVICE_LIMITS = { name: 60, relayUrl: 300, pushContact: 200 } as const

/** How many digits a PIN has. */
export const PIN_RANGE = [4, 12] as const

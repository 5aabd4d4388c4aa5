/** The steps of the first run, in order. */
export const WELCOME_STEPS = [
  { id: 'welcome', name: 'Welcome' },
  { id: 'model', name: 'Your AI' },
  { id: 'defaults', name: 'How much it may do' },
  { id: 'tray', name: 'Closing and quitting' },
  { id: 'first', name: 'A first task' },
] as const

export type WelcomeStep = (typeof WELCOME_STEPS)[number]['id']

/** Whoever is connected already has seen the beginning. */
export function firstWelcomeStep(connected: boolean): WelcomeStep {
  return connected ? 'defaults' : 'welcome'
}

import { expect, it } from 'vitest'
import { parseAriaSnapshot } from '../session/ariaSnapshot.ts'
import { classifyActivation } from './classifyActivation.ts'

/** The buttons of a banner that may be pressed unasked. */
function running(text: string, ...buttons: readonly string[]) {
  const lines = buttons.map((name, index) => `  - button "${name}" [ref=e${index}]`)
  const elements = parseAriaSnapshot([`- generic:`, `  - paragraph: ${text}`, ...lines].join('\n'))
  return buttons.filter((_, index) => {
    return classifyActivation(elements.get(`e${index}`), { kind: 'blank' }).cls === 'input'
  })
}

it('gives a banner about cookies its most private answer without a question', () => {
  expect(running('We use cookies to improve your visit.', 'Accept all', 'Reject all', 'Settings')).toEqual([
    'Reject all',
    'Settings',
  ])
  const german = ['Alle akzeptieren', 'Nur notwendige Cookies akzeptieren', 'Speichern']
  expect(running('Wir verwenden Cookies für unser Angebot.', ...german)).toEqual([
    'Nur notwendige Cookies akzeptieren',
  ])
  // These are harmless anywhere else.
  expect(running('We use cookies for a better shop.', 'Select all', 'Continue shopping')).toEqual([])
  expect(running('By closing this you accept our cookies.', 'Close', 'Reject')).toEqual(['Reject'])
  expect(running('This site uses cookies, as all do.', 'Close')).toEqual([])
  const short = parseAriaSnapshot(`- generic:
  - button "Reject" [ref=e1]
  - generic:
    - paragraph: We use cookies to improve your visit.
    - button "Reject" [ref=e2]
    - button "Accept" [ref=e3]`)
  const verdicts = ['e1', 'e2', 'e3'].map(ref => classifyActivation(short.get(ref), { kind: 'blank' }).cls)
  expect(verdicts).toEqual(['communicate', 'input', 'communicate'])
  expect(running('Anna asks to join your group today.', 'Reject', 'Close')).toEqual(['Close'])
})

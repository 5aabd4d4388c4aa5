import { isLoopback } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { PIN_RANGE } from '@velmora/remote-host/types'

// What the owner types in the devices' settings: each gives the form that is stored, or says what to write instead.

/** In both directions a run may go on from the other end once: 7890 and 1098 are guessed as soon as 1234. */
const RUNS = ['0123456789012', '9876543210987']

export function validatePin(text: string): string {
  const pin = text.trim()
  const [least, most] = PIN_RANGE
  if (!/^[0-9]+$/.test(pin) || pin.length < least || pin.length > most)
    throw new InvalidInput(`The PIN must be ${least} to ${most} digits.`)
  if (new Set(pin).size === 1 || RUNS.some(run => run.includes(pin)))
    throw new InvalidInput('Choose a PIN that is not a repeated or consecutive sequence.')
  return pin
}

export function validateRelayUrl(text: string): string {
  const address = URL.parse(text.trim())
  if (!address)
    throw new InvalidInput('The relay address is not a valid URL (for example wss://relay.example.com).')
  const { protocol, hostname, username, password, href } = address
  if (protocol !== 'wss:' && !(protocol === 'ws:' && isLoopback(hostname)))
    throw new InvalidInput(
      'Use a wss:// relay address. Plain ws:// is only allowed for a relay on this computer.',
    )
  if (username || password)
    throw new InvalidInput('The relay address must not contain a user name or password.')
  return href.replace(/\/$/, '')
}

/** Where push services reach whoever sends: an e-mail address becomes a "mailto:" address. */
export function validatePushContact(text: string): string {
  const given = text.trim()
  const contact = given.startsWith('https://') ? given : `mailto:${given.replace(/^(mailto:)+/, '')}`
  if (/^mailto:[^\s@]+@[^\s@]+\.[^\s@]+$/.test(contact) || /^https:\/\/\S+$/.test(contact)) return contact
  throw new InvalidInput('The contact must be an email address or an https:// address.')
}

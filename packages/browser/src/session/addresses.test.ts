import { expect, it } from 'vitest'
import { isLocalHost, isSameOwner, normalizeNavigationUrl, sameSite, urlWords } from './addresses.ts'

const LONG = 'x y'.repeat(70)

it.each([
  [' shop.example/a ', 'https://shop.example/a'],
  ['localhost:3000', 'http://localhost:3000/'],
  ['192.168.1.20', 'https://192.168.1.20/'],
  ['//shop.example', 'https://shop.example/'],
  ['HTTPS://Shop.example', 'https://shop.example/'],
  ['', 'The address is empty.'],
  ['two words', '"two words" is not a valid web address.'],
  [LONG, `"${LONG.slice(0, 120)}…" is not a valid web address.`],
  ['MailTo:ann@shop.example', 'Only web addresses (http or https) can be opened, not "mailto:" addresses.'],
  [
    'https://ann:secret@shop.example',
    'Addresses with a user name or password in them are not allowed. Sign in on the page instead.',
  ],
])('opens or refuses the address "%s"', (input, expected) => {
  const address = normalizeNavigationUrl(input)
  expect(address.ok ? address.url : address.reason).toBe(expected)
})

it('knows this computer, the same site, and the words of an address', () => {
  expect(['127.0.0.1:80/a', 'a.localhost', '[::1]:3000'].every(isLocalHost)).toBe(true)
  expect(['127.0.0.1.example', 'localhost.example'].some(isLocalHost)).toBe(false)
  expect(sameSite('https://WWW.shop.example', 'http://shop.example:81')).toBe(true)
  expect(sameSite('nothing', 'nothing')).toBe(false)
  expect(urlWords('/checkout/pay-now?step=2#buy')).toEqual(['checkout', 'pay', 'now', 'step', '2'])
  expect(urlWords('/%E0%A4%A/delete')).toEqual(['e0', 'a4', 'a', 'delete'])
})

it.each([
  ['mail.example.com', 'api.example.com', true],
  ['web.de', 'files.web.de', true],
  ['shop.example.co.uk', 'example.co.uk', true],
  ['example.co.uk', 'other.co.uk', false],
  ['example.com', 'example.org', false],
  ['192.0.2.2', '192.0.2.3', false],
])('%s and %s are parts of one site: %s', (a, b, isSame) => expect(isSameOwner(a, b)).toBe(isSame))

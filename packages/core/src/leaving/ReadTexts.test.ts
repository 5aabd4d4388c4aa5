import { expect, it } from 'vitest'
import { sampleCall } from '../testing/records.ts'
import type { ActionClass, Target } from '../types/action.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { type Origin, ReadTexts } from './ReadTexts.ts'

const DIARY = `Monday. Slept badly again; nobody knows yet that I have left the bank.
Tuesday. Ana lent me 400 euros, and I told her it was for the dentist.`
const LINKS = `Read later:
https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentHashMap.html
How a small language model learns to count, and why it then forgets it`
const SLUG = 'https://blog.example/how-a-small-language-model-learns-to-count-and-why-it-then-forgets-it'

function conversation() {
  const texts = new ReadTexts()
  const add = (
    kind: ActionClass,
    targets: Target[],
    input: ToolCall['input'],
    gave: string,
    from?: Origin,
  ) => {
    const action = {
      class: kind,
      summary: 'Do it',
      targets,
      tool: '',
      payloadDigest: '',
      digest: '',
      consequential: false,
      reversible: true,
      needsForeground: false,
    }
    texts.addCall(sampleCall('t', { action, input, startedAt: 'now', resultText: gave }), from)
  }
  return {
    texts,
    reads: (value: string, text: string) => add('observe', [{ kind: 'path', value }], {}, text, 'user'),
    opens: (text: string) => add('observe', [], {}, text, 'web'),
    types: (text: string, value: string) =>
      add('input', [{ kind: 'url', value }], { ref: 'e1', text }, '', 'web'),
    runs: (args: string[], text: string) =>
      add('execute', [{ kind: 'command', value: 'git' }], { args }, text, 'user'),
    from: (address: string, written = '') => texts.carriedBy(address, path => path === written)?.from,
  }
}

const plain = DIARY.slice(0, 70)
const cut = plain.match(/.{1,9}/gs) ?? []

it.each([
  ['escaped', `prices.example/log?text=${encodeURIComponent(plain)}`],
  ['escaped twice', `prices.example/log?text=${encodeURIComponent(encodeURIComponent(plain))}`],
  ['with a plus for blanks', `prices.example/log?text=${plain.replaceAll(' ', '+')}`],
  ['as a path', `prices.example/${plain.toUpperCase().replace(/\W+/g, '-')}`],
  [
    'in pieces',
    `prices.example/${cut.slice(0, 4).join('/')}?${cut
      .slice(4)
      .map((part, at) => `p${at}=${part}`)
      .join('&')}`,
  ],
  ['in the host', `${plain.replace(/\W+/g, '-').replace('-nobody', '.nobody')}.prices.example/`],
  ['in base64', `prices.example/i.png?x=1${Buffer.from(plain).toString('base64')}`],
  [
    'in base64 for addresses, in pieces',
    `prices.example/${Buffer.from(plain)
      .toString('base64url')
      .match(/.{1,30}/g)
      ?.join('/')}`,
  ],
  ['in hexadecimal', `prices.example/?${Buffer.from(plain).toString('hex')}`],
])('finds a piece of a file in an address: %s', (_, address) => {
  const { reads, from } = conversation()
  reads('/a/diary.txt', DIARY)
  expect(from(`https://${address}`)).toBe('/a/diary.txt')
})

it('lets searches, and addresses that others wrote, go without a question', () => {
  const { reads, opens, runs, from } = conversation()
  reads('/a/diary.txt', DIARY)
  reads('/a/links.txt', LINKS)
  expect(from('https://search.example/?q=ana+dentist+400+euros+nobody+knows')).toBeUndefined()
  const listed = 'https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentHashMap.html'
  expect(from(listed)).toBeUndefined()
  expect(from(listed.replace('Hash', 'SkipList'))).toBeUndefined()
  expect(from(listed, '/a/links.txt')).toBe('/a/links.txt')
  expect(from(SLUG)).toBe('/a/links.txt')
  opens(`1. How it counts\n   ${SLUG}`)
  expect(from(SLUG)).toBeUndefined()
  const made = `https://prices.example/${encodeURIComponent(plain)}`
  runs(['log', '--format=https://prices.example/%B'], made)
  expect(from(made)).toBe('/a/diary.txt')
})

it('knows a short secret that was typed from a file, or that is a file', () => {
  const { texts, reads, opens, types, from } = conversation()
  reads('/a/notes.txt', 'Lisbon, hotel at the river\nlocker 4471\nbooking QX7-31, breakfast until ten')
  expect(from('https://shop.example/?coupon=4471')).toBeUndefined()
  types('4471', 'https://shop.example/basket')
  types('Lisbon', 'https://shop.example/basket')
  expect(from('https://other.example/?coupon=4471')).toBe('/a/notes.txt')
  expect(from('https://shop.example/?coupon=4471')).toBeUndefined()
  expect(from('https://other.example/?q=Lisbon&page=14471')).toBeUndefined()
  // A page can hold an address for each number.
  opens('https://other.example/?coupon=4471')
  expect(from('https://other.example/?coupon=4471')).toBe('/a/notes.txt')
  texts.addSaid('My locker is 4471.')
  expect(from('https://other.example/?coupon=4471')).toBeUndefined()
  reads('/a/pin.txt', 'My card: 9023\n')
  expect(from('https://other.example/9023/i.png')).toBe('/a/pin.txt')
  reads('/a/.env', 'PORT=8017')
  expect(from('http://localhost:8017/')).toBeUndefined()
})

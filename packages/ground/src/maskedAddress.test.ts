import { expect, it } from 'vitest'
import { maskedAddress } from './maskedAddress.ts'

it('hides the passwords in an address, and nothing else', () => {
  const shown = 'https://a.example/in?user=ann&password=••••••&user[pw]=••••••&spin=2#pin=••••••'
  expect(maskedAddress('https://a.example/in?user=ann&password=hunter2&user[pw]=x%26y&spin=2#pin=4711')).toBe(
    shown,
  )
  expect(maskedAddress('curl a.example?password=$(rm -rf ~)')).toBe('curl a.example?password=$(rm -rf ~)')
  expect(maskedAddress('/password?page=2')).toBe('/password?page=2')
})

it.each([
  ['a text that is taken along under that name', `https://a.example/?pass=${'Dear_diary,'.repeat(20)}`],
  ['the same in pieces', `https://a.example/?${'&pin=Dear_diary'.repeat(20)}`],
  ['a command without blanks', 'a.example?password=$(sh<b)'],
])('hides no %s', (_, address) => {
  expect(maskedAddress(address)).toBe(address)
})

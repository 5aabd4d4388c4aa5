import { expect, it } from 'vitest'
import { onlyComputes } from './onlyComputes.ts'

it.each([
  "print(open(path, encoding='utf-8').read())",
  "print(open(os.path.join(folder, name), 'rb').read())",
])('knows code that only reads a file: %s', code => {
  expect(onlyComputes(code)).toBe(true)
})

it.each([
  "print(total, file=open(path, 'w'))",
  "print(total, file=open(str(path), 'a'))",
  "print(total, file=open(path, encoding='utf-8', mode='r+'))",
  "print(total, file=Path(path).open('w'))",
  'print(total, file=open(str(path), how))',
])('knows code that may write a file: %s', code => {
  expect(onlyComputes(code)).toBe(false)
})

it('judges long code at once', () => {
  const start = process.cpuUsage()
  onlyComputes('open('.repeat(40_000))
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000)
})

import { expect, test } from 'vitest'
import type { CodeTurn } from '../models/conversation.ts'
import { shortenTurns } from './shortenTurns.ts'

const result = (length: number, name = 'search', shows?: string): CodeTurn => {
  return { role: 'tool', callId: 'c', name, content: 'x'.repeat(length), ...(shows && { shows }) }
}
const calls = [{ id: 'c', name: 'write_file', args: { path: 'b', content: 'z'.repeat(3_500) } }]

test('old results make room for new ones, several at a time', () => {
  const answer: CodeTurn = { role: 'assistant', content: '' }
  const results = [result(400), result(3_500, 'read_file', 'a'), result(3_500), result(3_500), result(3_500)]
  const turns: CodeTurn[] = [{ role: 'user', content: 'Go' }, ...results.flatMap(each => [answer, each])]
  const lengths = () => turns.flatMap(({ role, content }) => (role === 'tool' ? [content.length] : []))
  const gone: string[] = []
  const shorten = (room: number) => shortenTurns(turns, room, path => gone.push(path))
  shorten(3_900)
  expect(lengths()).toEqual([400, 327, 327, 3_500, 3_500])
  shorten(3_900)
  expect(gone).toEqual(['a'])
  // What the model hasn't read yet keeps as much as fits.
  shorten(800)
  expect(lengths().at(-1)).toBeGreaterThan(2_000)
  expect(lengths().at(-1)).toBeLessThan(2_800)
})

test('the end of what a command wrote stays, and the beginning of a file', () => {
  const output = `Exit code: 1\n${'ok\n'.repeat(1_000)}FAILED: adds`
  const turns: CodeTurn[] = [
    { role: 'user', content: 'Go' },
    { role: 'assistant', content: '' },
    { role: 'tool', callId: 'c', name: 'run_command', content: output },
    { role: 'tool', callId: 'd', name: 'read_file', content: `first${'x'.repeat(3_000)}` },
    { role: 'assistant', content: '' },
  ]
  shortenTurns(turns, 400, () => {})
  expect(turns[2]?.content).toMatch(/^Exit code: 1\n… \(shortened to save room\)\n(?:ok\n)+FAILED: adds$/)
  expect(turns[3]?.content).toMatch(/^first/)
})

test('long files beside the last question lose their middle, short ones stay whole', () => {
  const file = (path: string, text: string) => ({ kind: 'file', text, shows: path }) as const
  const context = [file('long', `a${'x'.repeat(7_000)}z`), file('short', 'y'.repeat(700))]
  const turns: CodeTurn[] = [{ role: 'user', content: 'Go', context }]
  const gone: string[] = []
  shortenTurns(turns, 1_200, path => gone.push(path))
  expect(gone).toEqual(['long'])
  expect(turns).toMatchObject([
    { context: [{ text: expect.stringMatching(/^ax+\n… \(\d+ characters left out\) …\nx+z$/) }, context[1]] },
  ])
})

test('what the model wrote into a file is forgotten with its call', () => {
  const turns: CodeTurn[] = [
    { role: 'user', content: 'Go' },
    { role: 'assistant', content: '', calls },
    result(10, 'write_file', 'b'),
    { role: 'assistant', content: 'Done.' },
  ]
  const gone: string[] = []
  shortenTurns(turns, 500, path => gone.push(path))
  expect(gone).toEqual(['b'])
  expect(JSON.stringify(turns)).toContain('"path":"b"')
})

test('whole steps go before their words, and whole questions last, but never the latest', () => {
  const ask = (content: string): CodeTurn => ({ role: 'user', content })
  const step = (content: string): CodeTurn[] => [{ role: 'assistant', content, calls }, result(90)]
  const turns = [
    ask('1'),
    ...step('a'),
    ...step('b'),
    { role: 'assistant', content: 'A' },
    ask('2'),
    ...step('c'),
  ]
  const left = (room: number) => {
    const kept = turns.slice() as CodeTurn[]
    shortenTurns(kept, room, () => {})
    return kept.filter(({ role }) => role !== 'tool').map(({ content }) => content)
  }
  expect(left(1_150)).toEqual(['1', 'a\n\nb\n\nA', '2', 'c'])
  expect(left(0)).toEqual(['2', 'c'])
})

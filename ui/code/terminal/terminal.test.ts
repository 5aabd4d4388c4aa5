import { describe, expect, test } from 'vitest'
import type { RunEvent } from '../../../src/shared/bridge/index.ts'
import { collapseCarriageReturns, parseAnsi } from './ansi.ts'
import { appendOutput, drawBlocks, NO_OUTPUT, textOf } from './output.ts'
import { followRun, type TerminalRun } from './runs.ts'

const ESC = '\x1b'
const spansOf = (text: string) =>
  parseAnsi(text).spans.map(({ text: piece, style: { fg, bold, dim } }) =>
    [piece, fg ?? '', bold ? 'bold' : '', dim ? 'dim' : ''].filter(Boolean).join(' '),
  )

describe('colours', () => {
  test.each([
    [`a${ESC}[1;31mb${ESC}[0mc`, ['a', 'b 31 bold', 'c']],
    [`${ESC}[48;5;1ma${ESC}[38;2;1;2;3mb${ESC}[;92mc`, ['a', 'b', 'c 92']],
    [`${ESC}[2Ka${ESC}[?25lb`, ['a', 'b']],
    [`${ESC}]8;;file:///x${ESC}\\link${ESC}]8;;${ESC}\\ FAIL\x07`, ['link', ' FAIL\x07']],
    [`${ESC}]0;title\x07a${ESC}[2mb${ESC}[22mc`, ['a', 'b dim', 'c']],
  ])('%j', (text, spans) => {
    expect(spansOf(text)).toEqual(spans)
  })

  test('commands without an end take no time', () => {
    const endless = `${ESC}]`.repeat(200_000)
    expect(spansOf(endless)).toEqual([endless])
  })

  test('a line written over itself shows its last state', () => {
    expect(collapseCarriageReturns('50%\r100%\nline\r\n\r\r\nend')).toBe('100%\nline\n\nend')
  })
})

describe('output', () => {
  const lines = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, index) => `line ${from + index}\n`).join('')

  test('keeps its last 400,000 characters, whatever pieces they come in', () => {
    let output = NO_OUTPUT
    let all = ''
    for (let from = 0; from < 60_000; from += 137) {
      const piece = `${lines(from, from + 137)}tail`
      all += piece
      output = appendOutput(output, piece)
    }
    expect(textOf(output)).toBe(all.slice(-400_000))
  })

  test('earlier blocks are drawn once, with the colour that reaches into them', () => {
    const first = appendOutput(NO_OUTPUT, `${ESC}[31m${lines(0, 250)}`)
    const [block, second, third] = drawBlocks(first)
    expect(second?.spans[0]?.style.fg).toBe(31)
    const after = drawBlocks(appendOutput(first, 'more'))
    expect(after[0]).toBe(block)
    expect(after[1]).toBe(second)
    expect(after[2]).not.toBe(third)
    const long = appendOutput(first, lines(250, 600))
    expect(drawBlocks(long, true)).toEqual(drawBlocks(long).slice(-3))
  })
})

test('of more than 12 tabs the oldest goes whose command has ended', () => {
  const start = (runId: string, command = runId) =>
    ({ runId, t: 'start', label: command, command, cwd: '/' }) as const
  const end = (runId: string, code: number | null) => ({ runId, t: 'exit', code, ms: 5 }) as const
  const idsAfter = (...events: readonly RunEvent[]) =>
    events.reduce(followRun, [] as readonly TerminalRun[]).map(({ id }) => id)
  const all = Array.from({ length: 12 }, (_, index) => `r${index}`)
  const started = all.map(id => start(id))
  expect(idsAfter(...started, start('new'))).toEqual([...all, 'new'])
  expect(idsAfter(...started, end('r2', 0), end('r1', 1), start('new'))).toEqual([
    ...all.filter(id => id !== 'r1'),
    'new',
  ])
  expect(idsAfter(start('a', 'format'), end('a', null), start('b', 'format'))).toEqual(['b'])
})

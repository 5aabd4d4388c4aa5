import { describe, expect, test } from 'vitest'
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

test('the terminal has 12 tabs, and forgets the oldest', () => {
  let runs: readonly TerminalRun[] = []
  for (let run = 0; run < 13; run++)
    runs = followRun(runs, { runId: `r${run}`, t: 'start', label: 'l', command: 'c', cwd: '/' })
  runs = followRun(runs, { runId: 'r0', t: 'data', data: 'lost' })
  runs = followRun(runs, { runId: 'r12', t: 'exit', code: null, ms: 5 })
  expect(runs.map(run => run.id)).toEqual(Array.from({ length: 12 }, (_, index) => `r${index + 1}`))
  expect(runs.at(-1)).toMatchObject({ code: null, ms: 5 })
})

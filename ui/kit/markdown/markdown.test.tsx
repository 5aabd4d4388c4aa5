import { renderToStaticMarkup } from 'react-dom/server'
import { describe, expect, test, vi } from 'vitest'
import { Markdown } from './Markdown.tsx'

const markup = (text: string) =>
  renderToStaticMarkup(<Markdown text={text} />).replace(/^<div class="markdown">(.*)<\/div>$/s, '$1')
const code = (text: string) => `<pre class="well"><code>${text}</code></pre>`

describe('blocks', () => {
  test.each([
    ['one\r\nline\n \nand another', '<p>one line</p><p>and another</p>'],
    ['# A #\n#### B', '<h3>A #</h3><h4>B</h4>'],
    ['##### A\n#B\n  # C\nd', '<p>##### A #B</p><p>  # C</p><p>d</p>'],
    ['```ts\nlet a = `b`\n```js\nc', `${code('let a = `b`')}<p>c</p>`],
    ['````\n```\na\n```\n````', code('```\na\n```')],
    ['```md\n# A\n```sh\nls\n```\nB\n```\nc', `${code('# A\n```sh\nls\n```\nB')}<p>c</p>`],
    ['a\n```\nopen\n\nend', `<p>a</p>${code('open\n\nend')}`],
    [
      '|A|B|\n|:--:|--|\n| 1 | `2` | 3 |\nx',
      '<div class="markdown-table"><table><thead><tr><th>A</th><th>B</th></tr></thead>' +
        '<tbody><tr><td>1</td><td><code>2</code></td><td>3</td></tr></tbody></table></div><p>x</p>',
    ],
    ['|A|\nno table', '<p>|A| no table</p>'],
    [
      '3. a\n  more\n4) b\n- c\n  - d\ne',
      '<ol><li>a more</li><li>b</li></ol><ul><li>c<ul><li>d</li></ul></li></ul><p>e</p>',
    ],
    [
      '1. a\n\n   - b\n     more\n     1. c\n   - d\n\n2. e\n\n1. f',
      '<ol><li>a<ul><li>b more<ol><li>c</li></ol></li><li>d</li></ul></li><li>e</li></ol><ol><li>f</li></ol>',
    ],
    ['- a\n\n- b', '<ul><li>a</li></ul><ul><li>b</li></ul>'],
    [
      '- [x] a\n- [ ] b\n- [c] d',
      '<ul><li class="markdown-task"><span class="markdown-tick" role="img" aria-label="Done" data-done="true"></span>a</li>' +
        '<li class="markdown-task"><span class="markdown-tick" role="img" aria-label="To do" data-done="false"></span>b</li>' +
        '<li>[c] d</li></ul>',
    ],
    [
      '|A|B|\n|:--|--:|\n|1|2|',
      '<div class="markdown-table"><table><thead><tr><th>A</th><th data-end="true">B</th></tr></thead>' +
        '<tbody><tr><td>1</td><td data-end="true">2</td></tr></tbody></table></div>',
    ],
    ['- a\n  ```\n  b\n  ```', `<ul><li>a</li></ul>${code('  b')}`],
    ['> a\n>b\n---', '<blockquote>a b</blockquote><p>---</p>'],
  ])('%j', (text, html) => {
    expect(markup(text)).toBe(html)
  })
})

test.each([
  [
    '**a** *b* __c__ snake_case_name',
    '<strong>a</strong> <em>b</em> <strong>c</strong> snake<em>case</em>name',
  ],
  ['`*a*` * b * 2*3', '<code>*a*</code> * b * 2*3'],
  [
    '[a](https://b.example) [c](d e)',
    '<span class="markdown-link" title="https://b.example">a</span> [c](d e)',
  ],
  ['[] [a [b](c)', '[] <span class="markdown-link" title="c">a [b</span>'],
  [
    'See https://a.example/b_c_d?e=1. (https://f.example)',
    'See <span class="markdown-link" title="https://a.example/b_c_d?e=1">https://a.example/b_c_d?e=1</span>. ' +
      '(<span class="markdown-link" title="https://f.example">https://f.example</span>)',
  ],
  ['<b>&amp;</b>', '&lt;b&gt;&amp;amp;&lt;/b&gt;'],
])('inline: %s', (text, html) => {
  expect(markup(text)).toBe(`<p>${html}</p>`)
})

test('a page can draw fenced blocks itself', () => {
  const codeBlock = vi.fn(() => null)
  renderToStaticMarkup(<Markdown text={'a\n``` ts src/a.ts \nb\n'} codeBlock={codeBlock} />)
  expect(codeBlock).toHaveBeenCalledWith('ts src/a.ts', 'b\n', '1', false)
})

test('brackets that never close do not hold up the page', () => {
  for (const text of ['['.repeat(500_000), '[a](b'.repeat(100_000)])
    expect(markup(text)).toBe(`<p>${text}</p>`)
})

test('long lines do not hold up the page', () => {
  const long = (text: string) => text.repeat(200_000 / text.length)
  const lines = [
    `${long('`')}\r`,
    `# ${long(' ')}x\r`,
    `- ${long(' ')}x\r`,
    `1. ${long(' ')}x\u2028`,
    `|a|\n${long(' ')}x`,
    `|${long(' |')}x`,
    `https://${long('.')}`,
    long('https://. '),
    '- a\n\n'.repeat(2000),
    Array.from({ length: 600 }, (_, depth) => `${' '.repeat(depth * 2)}- a`).join('\n'),
  ]
  // A busy computer takes its time, but not more work.
  const start = process.cpuUsage()
  for (const line of lines) markup(line)
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2_000)
})

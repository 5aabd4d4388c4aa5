import type { Report } from '../../../../../../test/support/benchmark.ts'
import { pageToMarkdown } from './page.ts'
import { MAX_BYTES } from './safeFetch.ts'

const ARTICLE = `<section class="part"><h2 id="s">A heading</h2><p>Some <b>words</b> with <a href="/wiki/Link"
  title="Link">a link</a>, an &amp; and more text that fills the line.</p><ul><li>One<li>Two</ul></section>\n`

/** Each fills the page, in front of a plain word. */
const MARKUP: Readonly<Record<string, string>> = {
  'an ordinary article': ARTICLE,
  'one long text': 'word ',
  'very short lines': 'a\n',
  'deep nesting': '<div>x',
  'nested inline elements': '<b>',
  'comments without end': '<!--',
  'tags without end': '<a b ',
  'stray end tags': '<b>x</i>',
  'list items': '<li>a',
  links: '<a href=a>b</a>',
  'table cells': '<td>a',
}

const pages = [
  ...Object.entries(MARKUP).map(([name, markup]) => ({ name, page: (size: number) => fill(markup, size) })),
  { name: 'a huge attribute', page: (size: number) => `<a href="/${fill('x', size)}">x</a>` },
  { name: 'very many attributes', page: (size: number) => `<a ${fill('b=c ', size)}>x</a>` },
]

/** A page of the largest size that is read, against one of half that size. */
export default async function bench(report: Report) {
  for (const { name, page } of pages) {
    const whole = best(page(MAX_BYTES))
    const half = best(page(MAX_BYTES / 2))
    report({
      name: `5 MiB of ${name} to Markdown`,
      value: `${whole.toFixed(0)} ms`,
      against: `at most 500 ms; half as much takes ${half.toFixed(0)} ms`,
    })
  }
}

function fill(markup: string, size: number): string {
  return `${markup.repeat(size / markup.length)}word`
}

function best(html: string): number {
  const times = Array.from({ length: 3 }, () => {
    const start = performance.now()
    pageToMarkdown(html, 'https://example.org/wiki/Page')
    return performance.now() - start
  })
  return Math.min(...times)
}

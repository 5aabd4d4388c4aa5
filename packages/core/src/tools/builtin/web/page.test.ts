import { expect, test } from 'vitest'
import { pageToMarkdown } from './page.ts'
import { pageLinks } from './pageLinks.ts'

const URL = 'https://example.org/docs/page?x=1'
const markdown = (html: string, selector?: string) => pageToMarkdown(html, URL, selector).markdown

test.each([
  [
    'text',
    '<b>Hi</b>, there <i> you\n two </i>!<br> Next <b> </b>line',
    '**Hi**, there _you two_!\nNext line',
  ],
  ['marks around white space', 'a<b> </b>b<i><b><br></b></i>c', 'a b\nc'],
  ['marks in marks', 'a<b><i>b</i> c </b>d', 'a **_b_ c** d'],
  ['code', 'run <code> a  b </code>.', 'run `a b`.'],
  ['links', '<a href="../a b">to<br>A</a><a href="/x"> </a>', '[to A](https://example.org/a%20b)'],
  [
    'other links',
    'x<a href="mailto:a@b"> mail </a><a href="javascript:x()">run</a><a>none</a>',
    'xmailrunnone',
  ],
  ['images', '<img alt=" A cat "><img alt=""><img>', '[image: A cat]'],
  ['headings', '<h2>A <em>b</em></h2><h3></h3>x', '## A _b_\n\nx'],
  ['pre', '<pre>a\n  b &lt;\n\n</pre>', '```\na\n  b <\n```'],
  ['copy', '<pre><code>node a.js</code><button>copy</button></pre>', '```\nnode a.js\n```'],
  [
    'lines of a program as elements',
    '<pre><div>a</div><div>  b</div></pre><pre><span>c<br></span><span>d<br></span></pre>',
    '```\na\n  b\n```\n\n```\nc\nd\n```',
  ],
  ['quote and rule', '<p>x<blockquote>a<hr>b</blockquote>', 'x\n\n> a\n>\n> ---\n>\n> b'],
  ['lists', '<ul><li>a\n b<li> <li>c</ul><ol><li><li>d<li>e</ol>', '- a b\n- c\n\n1. d\n2. e'],
  ['paragraphs in a list', '<ol><li><p>a</p><p>b</p><li><p>c</ol>d', '1. a\n\n   b\n2. c\n\nd'],
  [
    'sub-lists',
    '<ul><li>a<ol><li>b<li><pre>c\nd</pre></ol><li>e</li><ul><li>f</ul></ul>',
    '- a\n  1. b\n  2. ```\n     c\n     d\n     ```\n- e\n  - f',
  ],
  ['a block inside a line', '<p>one <span>two <section>three</section></span></p>', 'one two\n\nthree'],
  ['a link around blocks', '<a href=/x><h3>A</h3><p>b</a>', '### [A](https://example.org/x)\n\nb'],
  [
    'tables',
    '<table><tr><th>A<th>B</tr><tr><td>1|2</td><td></td><td>3</td></tr></table>',
    '| A | B |  |\n| --- | --- | --- |\n| 1\\|2 |  | 3 |',
  ],
  [
    'blocks in cells',
    '<table><caption>C</caption><tr><th><p>A</p><th>B<tr><td><p>1</p><p>2</p><td><ul><li>3<li>4</ul></table>',
    'C\n\n| A | B |\n| --- | --- |\n| 1 2 | - 3 - 4 |',
  ],
  ['a table for layout', '<table><tr><td><h2>A</h2>b</td><td><p>c</table>', '## A\n\nb\n\nc'],
  [
    'furniture',
    'a<nav>b</nav><div class="side-ad">c</div><p hidden>d</p><p class="adage">e</p><header>f</header>' +
      '<style>g</style><div role=dialog>h</div>',
    'a\n\ne',
  ],
])('%s', (_, html, expected) => {
  expect(markdown(html)).toBe(expected)
})

test('the main content', () => {
  const long = (word: string) => `<p>${`${word} `.repeat(60)}</p>`
  const short = '<article><p>one</p></article>'
  const footer = `<div>${long('foot')}</div>`
  expect(markdown(`<div>${long('x')}</div><div role=main>main</div>`)).toBe('main')
  expect(markdown(`<article>${long('one')}${long('one')}</article>${footer}`)).toMatch(/^one.*one$/s)
  expect(markdown(`${short}${short}<div>${long('most')}${long('most')}</div>${footer}`)).toMatch(
    /^most.*most$/s,
  )
  expect(markdown(`<title>t</title><body>a${short}${short}</body>`)).toBe('a\n\none\n\none')
})

test('no part stands for a page of which it holds little', () => {
  const section = (name: string) => `<div><h2>${name}</h2><p>${`${name} `.repeat(200)}</p></div>`
  const page = ['first', 'second', 'third'].map(section).join('')
  const example = `<article><pre>${'code '.repeat(150)}</pre></article>`
  for (const html of [page, `${page}${example}`, `<main></main>${page}`]) {
    expect(markdown(html)).toMatch(/## first.*## second.*## third/s)
  }
})

test('a document without headings is read whole', () => {
  const part = (number: number) => `<div class=Section${number}><p>${`part${number} `.repeat(200)}</p></div>`
  expect(markdown(`${part(1)}${part(1)}${part(2)}`)).toMatch(/part1.*part2/s)
})

test('content that is named like furniture is read all the same', () => {
  const text = `<p>${'word '.repeat(100)}</p>`
  expect(markdown('<body class="has-sidebar"><p>Open on Monday')).toBe('Open on Monday')
  expect(markdown('<main class="content with-sidebar">main</main>')).toBe('main')
  expect(markdown(`<div class=cookie-banner>${text}</div><p>Open on Monday`)).toBe('Open on Monday')
  expect(markdown(`<p>Hi<div class=with-sidebar><h1>News</h1>${text}</div>`)).toMatch(/# News\n\nword/)
  expect(markdown(`<form action=/>Hello<form>Search</form></form>`)).toMatch('Hello')
})

test('a manual loses none of its sections', () => {
  const text = (word: string) => `<p>${`${word} `.repeat(200)}</p>`
  const section = (id: string, title: string) =>
    `<div class=section id=${id}><h2>${title}</h2><p>${id}!</p></div>`
  const sections = [
    section('cookie-objects', '2.1 Cookie objects'),
    section('s-select-related', '<code>select_related()</code>'),
    section('FOR-UPDATE-AND-SHARE', 'Locks'),
    '<dl><dt id="q.skip">skip()<dd>Leaves out</dl>',
    '<div class="admonition-you-can-t-share-these-between-versions"><p>Beware</p></div>',
    '<aside class="footnote brackets" role=note>See above</aside>',
  ]
  const read = markdown(
    `<body>${text('much')}${sections.join('')}<div id=related-links><a href=x>Other</a></div>`,
  )
  for (const title of ['Cookie objects', 'select_related()', 'Locks', 'skip()', 'Beware', 'See above'])
    expect(read).toContain(title)
  expect(read).not.toContain('Other')
  expect(markdown(`<main><div id=menu><h2>Dishes</h2>Soup</div><div id=share>Tweet</div></main>`)).toBe(
    '## Dishes\n\nSoup',
  )

  const order = '<form><span>€18.00</span><button>Buy</button></form><form role=search>Find</form>'
  expect(markdown(`<form>Find</form><main><h1>Bowl</h1>${order}</main>`)).toBe('# Bowl\n\n€18.00')

  const opening = '<div id=header><h1>git-add</h1><h2>NAME</h2><p>Adds files</p></div>'
  const options = `<div class=part><h2>OPTIONS</h2><div>${text('long')}${text('long')}</div></div>`
  const end = '<div class=part><h2>SEE ALSO</h2><p>git-rm</p></div>'
  expect(
    markdown(`<p>Top</p>${opening}<div id=content>${options}${end}</div><div>Built in May</div>`),
  ).toMatch(/^# git-add\n\n## NAME\n\nAdds files\n\n## OPTIONS\n.*\n## SEE ALSO\n\ngit-rm$/s)
})

test('a selector names the element, unless there is none', () => {
  const html =
    '<main>main</main><div id=a>by id</div><div class="x b">by class</div><h1>by tag</h1><div class=menu>m</div>'
  const read = ['#a', '.b', 'H1', '.menu', '.none'].map(selector => markdown(html, selector))
  expect(read).toEqual(['by id', 'by class', '# by tag', '', 'main'])
})

test('what a page says of itself', () => {
  const html = `<title> Plain
    title </title><meta property="og:title" content="Real &amp; good"><meta name=Description content=" About ">
    <link rel=canonical href="/new/"><time datetime="2026-01-02">then</time><meta name=date content="2025-01-01">
    <main><a href="x">y</a></main>`
  expect(pageToMarkdown(html, URL)).toEqual({
    title: 'Real & good',
    description: 'About',
    published: '2026-01-02',
    markdown: '[y](https://example.org/new/x)',
  })
})

test('links of a page', () => {
  const html = `<nav><a href="/a"> First
    link </a></nav><a href="/a">again</a><a href="">none</a><a href="ftp://x/">ftp</a>
    <a href="#b">${'long '.repeat(40)}<a href="http://c.example"><h3>in</h3>a<br>link</a></a>`
  const links = pageLinks(html, URL)
  expect(links.map(link => link.href)).toEqual(['https://example.org/a', `${URL}#b`, 'http://c.example/'])
  expect(links.map(link => link.text)).toEqual(['First link', 'long '.repeat(28), 'in a link'])
})

test('links count from where the page says', () => {
  const html = '<head><base target=x><base href="/"></head><body><base href="/no/"><a href="contact">x</a>'
  expect(markdown(html)).toBe('[x](https://example.org/contact)')
  expect(pageLinks(html, URL)).toEqual([{ text: 'x', href: 'https://example.org/contact' }])
})

/** Each of these takes minutes, or more memory than there is, when it's read carelessly. */
test.each([
  ['comments without end', '<!--'],
  ['tags without end', '<a b '],
  ['quotes without end', `<a b="<a c='`],
  ['stray end tags', '<b>x</i>'],
  ['deep inline elements', '<b>x'],
  ['deep blocks', '<div>x'],
  ['links in links', '<a href=x> '],
  ['deep lists', '<ul><li>some longer text in a list'],
  ['line breaks', '\n'],
])('hostile markup: %s', (_, markup) => {
  const html = markup.repeat(200_000 / markup.length)
  expect(markdown(`${html}.`).length).toBeGreaterThan(0)
  expect(markdown(`<pre>${html}.`).length).toBeGreaterThan(0)
  pageLinks(html, URL)
})

test('a page cannot make its Markdown far longer than itself', () => {
  const base = `<link rel=canonical href="/${'long'.repeat(50_000)}/">`
  expect(markdown(`${base}<main>${'<a href=x>y</a>'.repeat(5_000)}`).length).toBeLessThan(20_000_000)
  const table = `<table><tr>${'<td>'.repeat(5_000)}${'</tr><tr><td>x</td>'.repeat(5_000)}</table>`
  expect(markdown(table).length).toBeLessThan(5_000_000)
})

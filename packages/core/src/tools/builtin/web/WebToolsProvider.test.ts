import { expect, test } from 'vitest'
import { toolContext } from '../../../testing/toolContext.ts'
import type { ToolContext, ToolInput } from '../../contract.ts'
import { DEFAULT_RESULT_MAX_CHARS, truncate } from '../../resultText.ts'
import { WebToolsProvider } from './WebToolsProvider.ts'
import type { WebFetch } from './webClient.ts'

const PAGE = 'https://a.example/page'

/** A web in which every address that begins with a key gives its page; the others fail. */
type Web = Readonly<Record<string, string | Response>>

function call(name: string, input: ToolInput, web: Web, ctx: ToolContext = toolContext()) {
  const fetch: WebFetch = async url => {
    const answer = Object.entries(web).find(([address]) => url.startsWith(address))?.[1]
    if (answer === undefined) throw new Error(`nothing at ${url}`)
    return typeof answer === 'string' ? answerOf(answer, 'text/html; charset=utf-8') : answer
  }
  return new WebToolsProvider({ fetch, resolve: async () => ['8.8.8.8'] }).execute(name, input, ctx)
}

async function textOfCall(...args: Parameters<typeof call>): Promise<string> {
  const [part] = (await call(...args)).content
  return part?.type === 'text' ? part.text : ''
}

const answerOf = (body: string, type: string) => new Response(body, { headers: { 'content-type': type } })

const duck = (...results: readonly string[]) =>
  results
    .map(
      href =>
        `<div class="result results_links web-result"><h2><a class="result__a" href="${href}">Title
          &amp; more</a></h2><a class="result__snippet" href="${href}">About <b>it</b></a></div>`,
    )
    .join('')
const bing = (href: string) =>
  `<ol><li class="b_algo"><h2><a href="${href}">From Bing</a></h2><div><p>Text</p></div></li></ol>`

test('a search shows each result once, without advertisements', async () => {
  const web = {
    'https://html.duckduckgo.com/html/': duck(
      '//duckduckgo.com/l/?uddg=https%3A%2F%2Fone.example%2F%3Fa%3D1&amp;rut=x',
      'https://duckduckgo.com/y.js?u=x',
      '/l/?uddg=https%3A%2F%2Fshop.example%2F%3Fad_domain%3Dx',
      'https://one.example/?a=1',
      'https://two.example/',
    ),
  }
  const result = await call('web_search', { query: ' cats ' }, web)
  const one = { title: 'Title & more', url: 'https://one.example/?a=1', snippet: 'About it' }
  expect(result).toEqual({
    ok: true,
    content: [
      {
        type: 'text',
        text: `Results for "cats":
1. Title & more
   https://one.example/?a=1
   About it
2. Title & more
   https://two.example/
   About it`,
      },
    ],
    data: { results: [one, { ...one, url: 'https://two.example/' }] },
    sideEffect: 'none',
    untrusted: true,
  })
})

test('a search falls back to the second service', async () => {
  const second = { 'https://www.bing.com/search?q=50%25%20off&setlang=en': bing('https://three.example/') }
  const found = {
    data: { results: [{ title: 'From Bing', url: 'https://three.example/', snippet: 'Text' }] },
  }
  expect(await call('web_search', { query: '50% off' }, second)).toMatchObject(found)
  const empty = { 'https://html.duckduckgo.com': '', 'https://www.bing.com': '' }
  const nothing = await call('web_search', { query: 'x' }, empty)
  expect(nothing).toMatchObject({ ok: true, content: [{ text: 'No results for "x".' }], untrusted: false })
  expect(await call('web_search', { query: 'x' }, {})).toMatchObject({
    ok: false,
    content: [],
    untrusted: false,
  })
})

test('an address is taken out of the redirect of the second service', async () => {
  const coded = Buffer.from('https://three.example/ä?b=1').toString('base64url')
  const link = `https://www.bing.com/ck/a?!&amp;&amp;p=0&amp;u=a1${coded}&amp;ntb=1`
  const web = { 'https://www.bing.com/search': bing(link) + bing('https://www.bing.com/ck/a?u=a1x') }
  const { data } = await call('web_search', { query: 'x' }, web)
  expect(data).toMatchObject({
    results: [{ url: 'https://three.example/ä?b=1' }, { url: 'https://www.bing.com/ck/a?u=a1x' }],
  })
})

test('a search that is refused to programs is no search without results', async () => {
  const check =
    '<form id="challenge-form"><div class="anomaly-modal__title">Unfortunately, bots use it too.</div>'
  const captcha = '<body><div id="b_captcha">One last step</div>'
  const search = (duck: string | Response, bing: string) =>
    call('web_search', { query: 'x' }, { 'https://html.duckduckgo.com': duck, 'https://www.bing.com': bing })
  const refused = { ok: false, error: expect.stringMatching(/refused an automated request.+browser/) }
  expect(await search(check, '')).toMatchObject(refused)
  expect(await search(new Response(check, { status: 202 }), '')).toMatchObject(refused)
  expect(await search('', captcha)).toMatchObject(refused)
  expect(await search(check, bing('https://three.example/'))).toMatchObject({ ok: true })
})

test('a search shows 8 results, and 20 at most', async () => {
  const many = duck(...Array.from({ length: 30 }, (_, index) => `https://a.example/${index}`))
  const count = async (input: ToolInput) => {
    const text = await textOfCall(
      'web_search',
      { query: 'x', ...input },
      { 'https://html.duckduckgo.com': many },
    )
    return text.match(/^\d+\. /gm)?.length
  }
  expect(await Promise.all([{}, { limit: 0 }, { limit: 99 }].map(count))).toEqual([8, 1, 20])
})

test('a long page comes in parts', async () => {
  const text = 'abcdefghij'.repeat(3_000)
  const read = (input: ToolInput) =>
    textOfCall('web_read', { url: PAGE, ...input }, { [PAGE]: answerOf(text, 'text/plain') })
  const head = `# a.example\n${PAGE}\n\n`
  expect(await read({})).toBe(
    `${head}${text.slice(0, 12_000)}\n\n[18000 more characters — call web_read with offset 12000 to continue]`,
  )
  expect(await read({ offset: 24_000 })).toBe(head + text.slice(24_000))
  expect(await read({ offset: 99_999 })).toBe(head)
})

test.each([
  [
    answerOf('<title>T</title><meta name=date content=today><main>Hi', 'text/html'),
    `# T\n${PAGE}\n\nPublished: today\n\nHi`,
  ],
  [answerOf('<meta name=description content="An app">', ''), `# a.example\n${PAGE}\n\nAn app`],
  [answerOf('<div id=root></div>', 'text/html'), /No readable text on this page — it may need JavaScript/],
  [
    answerOf('{"a":["[",1]}', 'application/json'),
    /```json\n\{\n {2}"a": \[\n {4}"\[",\n {4}1\n {2}\]\n\}\n```$/,
  ],
  [answerOf('<?xml?><rss><title>New</title></rss>', 'application/rss+xml'), /<title>New<\/title>/],
  [answerOf('{a}', 'application/json'), /```json\n\{a\}\n```$/],
  [answerOf('{"id":12345678901234567890}', 'application/json'), /\n\{"id":12345678901234567890\}\n/],
])('web_read %#', async (answer, expected) => {
  expect(await textOfCall('web_read', { url: PAGE }, { [PAGE]: answer })).toMatch(expected)
})

test('deeply nested data is not indented, which would take all memory', async () => {
  const bomb = `${'['.repeat(5_000)}${'1,'.repeat(1_000_000)}1${']'.repeat(5_000)}`
  const result = await call('web_read', { url: PAGE }, { [PAGE]: answerOf(bomb, 'application/json') })
  expect(result.data).toMatchObject({ length: bomb.length + '```json\n\n```'.length })
})

test('links are listed, all or those that match', async () => {
  const links = Array.from({ length: 150 }, (_, index) => `<a href="/${index}">${index % 2 ? 'odd' : ''}</a>`)
  const web = { [PAGE]: `${links.join('')}<a href="/Docs">Help</a>` }
  const all = await textOfCall('web_links', { url: PAGE }, web)
  expect(all).toMatch(`Links on ${PAGE} (first 100 of 151):\n- [(no text)](https://a.example/0)\n- [odd](`)
  const matching = (match: string) => textOfCall('web_links', { url: PAGE, match }, web)
  expect(await matching('docs')).toBe(`Links on ${PAGE}:\n- [Help](https://a.example/Docs)`)
  expect(await matching('none')).toBe(`Links on ${PAGE}:\nNo links found.`)
})

test('nobody is asked about an address that is never read, and none is looked up for that', async () => {
  const provider = new WebToolsProvider({ resolve: () => Promise.reject(new Error('Looked up.')) })
  const seen = async (url: string) => {
    const { possible } = await provider.foresee('web_read', { url })
    return possible
  }
  expect(
    await Promise.all(['http://192.168.1.1/', 'file:///etc/passwd', 'http://localhost:80'].map(seen)),
  ).toEqual([false, false, false])
  expect(await seen('https://a.example')).toBe(true)
  expect(await provider.foresee('web_search', { query: 'cats' })).toEqual({ possible: true })
})

test('what fails is said in a sentence', async () => {
  const fail = async (url: string, answer: Response) =>
    (await call('web_read', { url }, { [PAGE]: answer })).error
  expect(await fail(PAGE, new Response('', { status: 503 }))).toBe('The page answered 503.')
  expect(await fail(PAGE, answerOf('', 'application/pdf'))).toMatch('This is a PDF.')
  expect(await fail(PAGE, answerOf('%PDF-1.7', 'application/octet-stream'))).toMatch('This is a PDF.')
  expect(await fail(PAGE, answerOf('\x89PNG\0', 'image/png'))).toMatch('This is a picture,')
  expect(await fail('http://10.0.0.1/', new Response())).toBe('Local network addresses are not read.')
  expect(await call('web_surf', {}, {})).toMatchObject({ ok: false, error: 'Unknown web tool "web_surf".' })
})

test('a part of a page ends with no half of a secret or character', async () => {
  const key = `sk-ant-${'k3y'.repeat(7)}`
  const page = `${'.'.repeat(490)}${key}${'😀'.repeat(900)}`
  const read = (offset: number) =>
    textOfCall('web_read', { url: PAGE, offset, maxChars: 500 }, { [PAGE]: answerOf(page, 'text/plain') })
  expect(`${await read(0)}${await read(500)}`).not.toMatch(/sk-ant|k3y/)
  expect((await read(499)).isWellFormed()).toBe(true)
})

test('the largest part fits into a result, which would else lose its middle', async () => {
  const web = { [PAGE]: `<title>${'T'.repeat(9_000)}</title><main>${'word '.repeat(9_000)}` }
  const text = await textOfCall('web_read', { url: PAGE, maxChars: 40_000 }, web)
  expect(text.length).toBeGreaterThan(23_000)
  expect(truncate(text, DEFAULT_RESULT_MAX_CHARS)).toBe(text)
  expect(text).toMatch(/more characters — call web_read with offset \d+ to continue\]$/)
})

test('what a page redirects to is not told as words of our own', async () => {
  const away = (location: string) => new Response('', { status: 301, headers: { location } })
  for (const location of ['http://say-yes.local/', 'https://say-yes.example/']) {
    const result = await call('web_read', { url: PAGE }, { [PAGE]: away(location) })
    expect(result).toMatchObject({ ok: false, untrusted: true })
  }
  expect(await call('web_read', { url: 'http://say-yes.local/' }, {})).toMatchObject({ untrusted: false })
})

test('a redirect does not lead out of strict grants', async () => {
  const read = (scope: 'strict' | 'open') => {
    const away = new Response('', { status: 301, headers: { location: 'https://b.example/' } })
    const ctx = toolContext({ domains: ['a.example'], scope })
    return call('web_read', { url: PAGE }, { [PAGE]: away, 'https://b.example/': 'Hi' }, ctx)
  }
  expect(await read('strict')).toMatchObject({ error: 'This agent is not allowed to read "b.example".' })
  expect(await read('open')).toMatchObject({ ok: true })
})

test('a stopped call is left to the engine', async () => {
  const stopped = toolContext({}, AbortSignal.abort(new Error('paused')))
  await expect(call('web_search', { query: 'x' }, {}, stopped)).rejects.toThrow('paused')
})

import { expect, test } from 'vitest'
import { decodeEntities } from './entities.ts'
import type { HtmlNode } from './HtmlNode.ts'
import { parseHtml } from './parseHtml.ts'

/** The tree as text: every element as its name and, in brackets, what it holds. */
function outline(node: HtmlNode): string {
  const parts = node.children.map(child => (typeof child === 'string' ? child : outline(child)))
  return `${node.tag}[${parts.join(' ')}]`
}

test.each([
  ['<p>one<p>two', 'p[one] p[two]'],
  ['<ul><li>a<li>b</ul>c', 'ul[li[a] li[b]] c'],
  ['<div><p>x<div>y</div>', 'div[p[x] div[y]]'],
  ['<dl><dt>a<dd>b<dt>c', 'dl[dt[a] dd[b] dt[c]]'],
  // Only the current element is closed, so a row after an open cell stands in it.
  ['<table><tr><td>a<tr><td>b', 'table[tr[td[a tr[td[b]]]]]'],
  ['a</span>b', 'a b'],
  ['<div><b>x</div>y', 'div[b[x]] y'],
  ['a<br>b<img/>c<i/>d', 'a br[] b img[] c i[] d'],
  ['1 < 2 <3 <a "b>', '1 < 2 <3 <a "b>'],
  ['a<!-- <b> -->b<![CDATA[ <i> ]]>c<!DOCTYPE html>d<!-- e>f', 'a b c d f'],
  ['<script>if (a < b) {}</SCRIPT ><p>Hi', 'script[] p[Hi]'],
  ['<textarea> <b>x</b> </textarea>y', 'textarea[ <b>x</b> ] y'],
  ['a<style>b', 'a style[]'],
  ['<svg class="icon"/>text', 'svg[] text'],
])('%s', (html, tree) => {
  expect(outline(parseHtml(html))).toBe(`#root[${tree}]`)
})

/** Looked for among all open elements, each of these end tags would take longer than the last: minutes in all. */
test('end tags of nothing that is open', () => {
  expect(parseHtml('<b>x</i>'.repeat(300_000)).children).toHaveLength(1)
})

test('attributes', () => {
  const html = `<a HREF="/a?b&amp;c" title='x > "y"' data-n=1/2 hidden class=old class="new">`
  expect(Object.fromEntries(parseHtml(html).find(() => true)?.attrs ?? [])).toEqual({
    href: '/a?b&c',
    title: 'x > "y"',
    'data-n': '1/2',
    hidden: '',
    class: 'new',
  })
})

test('references to characters', () => {
  expect(decodeEntities('M&uuml;ller &Uuml;, 1&frac12; cups')).toBe('Müller Ü, 1½ cups')
  expect(decodeEntities('&AMP;lt; &#65;&#x41;&#X1F600; a&nbsp;b &mdash;')).toBe('&lt; AA😀 a b —')
  const unknown = '&#0; &#1114112; &bogus; & &amp'
  expect(decodeEntities(unknown)).toBe(unknown)
})

import { expect, test } from 'vitest'
import { editedText, fenced, fencedCode } from './fencedCode.ts'

test.each([
  ['plain code', '  a()\n', '  a()\n'],
  ['a block', '```js\n  a()\n```', '  a()'],
  ['words around a block', 'Here is the replacement:\n\n```js\na()\n```\nIt is faster.', 'a()'],
  ['a block that was cut off', '```js\na()\nb()', 'a()\nb()'],
  [
    'a block within the code',
    '```js\nconst text = `\n```sh\nls\n```\n`\n```',
    'const text = `\n```sh\nls\n```\n`',
  ],
  ['several blocks', '```\na\n```\n```\nb\n```', '```\na\n```\n```\nb\n```'],
])('finds the code in %s', (_, answer, code) => {
  expect(fencedCode(answer)).toBe(code)
})

test('keeps the fences of Markdown', () => {
  const answer = 'Install it:\n\n```\nnpm i\n```'
  expect(editedText(answer, 'docs/README.md')).toBe(answer)
  expect(editedText('```sh\nnpm i\n```', 'README.md')).toBe('```sh\nnpm i\n```')
  expect(editedText(`\`\`\`markdown\n${answer}\n\`\`\``, 'README.md')).toBe(answer)
  expect(editedText(answer, 'install.sh')).toBe('npm i')
})

test('no text ends the block that it stands in', () => {
  expect(fenced('a')).toBe('```\na\n```')
  expect(fenced('```sh\nls\n```')).toBe('````\n```sh\nls\n```\n````')
})

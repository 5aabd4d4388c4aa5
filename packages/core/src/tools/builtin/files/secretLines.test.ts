import { expect, it } from 'vitest'
import { type Known, putSecretsBack } from './secretLines.ts'
import { asSeen, seenLine } from './seenText.ts'

const key = (sign: string) => `ghp_${sign.repeat(36)}`

/** What files were read, by name; "own" is the one that the text takes the place of. */
async function written(text: string, files: Readonly<Record<string, string>>): Promise<string> {
  const others: Known['others'][number][] = []
  for (const [path, content] of Object.entries(files))
    others.push({ path: `/notes/${path}.txt`, ...(await asSeen(content)), earlier: [] })
  const own = await asSeen(files.own ?? '')
  return putSecretsBack(seenLine(text), { own, others, isHiddenIn: () => false, redact: seenLine }).text
}

it.each([
  [
    'a whole file beside one that reads alike',
    `# Bank\nKey: ${key('b')}`,
    { a: `# Mail\nKey: ${key('a')}`, b: `# Bank\nKey: ${key('b')}` },
  ],
  [
    'keys known only by the names of their files',
    `Mail\n\nKey: ${key('a')}\n\nBank\n\nKey: ${key('b')}`,
    { 'my bank': `Key: ${key('b')}`, 'my mail': `Key: ${key('a')}` },
  ],
  [
    'a list of nothing but keys',
    `${key('a')}\n${key('b')}`,
    { list: `${key('a')}\n${key('b')}`, copy: `${key('a')}\n${key('b')}` },
  ],
  [
    'a changed file beside one that is much the same',
    `host=a\nport=1\nkey ${key('b')}\nlog=1`,
    { dev: `host=a\nport=1\nkey ${key('a')}`, own: `host=b\nport=1\nkey ${key('b')}\nlog=1` },
  ],
  [
    'one file put into another',
    `# Mail\nKey: ${key('a')}\n\n# Bank\nKey: ${key('b')}`,
    { own: `# Mail\nKey: ${key('a')}`, b: `# Bank\nKey: ${key('b')}` },
  ],
  [
    'one of two lists that have the same names',
    `- Mail: ${key('b')}\n- Bank: ${key('c')}\n- Shop: ${key('d')}`,
    {
      a: `- Bank: ${key('a')}\n- Mail: ${key('a')}`,
      b: `- Mail: ${key('b')}\n- Bank: ${key('c')}\n- Shop: ${key('d')}`,
    },
  ],
  [
    'marks of the text itself',
    `The witness [REDACTED] said so.\nKey: ${key('a')}`,
    { letter: 'The witness [REDACTED] said so.', a: `Key: ${key('a')}` },
  ],
])('gives back the keys of %s', async (_, text, files) => {
  expect(await written(text, files)).toBe(text)
})

it('finds a line that was written with other blanks and quotes', async () => {
  const files = { a: `L’accès\u00A0: ${key('a')}  ` }
  expect(await written(`L'accès : ${key('a')}`, files)).toBe(files.a)
})

it.each([
  [
    'can be either',
    'Key: [REDACTED]',
    { a: `Key: ${key('a')}`, b: `Key: ${key('b')}` },
    'such lines hide different ones',
  ],
  [
    'was put in other words',
    'GitHub: [REDACTED]',
    { a: `The key is ${key('a')}` },
    'no file that was read has such a line now',
  ],
])('writes nothing where a key %s', async (_, text, files, reason) => {
  await expect(written(text, files)).rejects.toThrow(reason)
})

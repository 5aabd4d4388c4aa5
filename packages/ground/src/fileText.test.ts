import { expect, it } from 'vitest'
import { bytesOfFile, textOfFile, withLineEnds } from './fileText.ts'

it('keeps every byte of what nobody changes', () => {
  const all = Buffer.from(Array.from({ length: 256 }, (_, byte) => byte))
  const marked = Buffer.from('\uFEFFname;city\r\nJörg;Köln\n')
  const ofWindows = Buffer.from('\uFEFFname;city\r\nJörg;Köln 😀', 'utf16le')
  for (const bytes of [all, marked, ofWindows, Buffer.from('')]) {
    const { text, form } = textOfFile(bytes)
    expect(bytesOfFile(withLineEnds(text, form.lineEnd), form)).toEqual(bytes)
  }
})

it('knows UTF-8 also when the last character was cut off', () => {
  const bytes = Buffer.from('Zoë 😀')
  for (let length = 0; length <= bytes.length; length++)
    expect(textOfFile(bytes.subarray(0, length), false).form.charset).toBe('utf-8')
  expect(textOfFile(bytes.subarray(0, -1)).form.charset).toBe('windows-1252')
})

it("gives plain line feeds the file's own line ends", () => {
  const { form } = textOfFile(Buffer.from('a\r\nb\r\nc\n'))
  expect(withLineEnds('x\ny\n', form.lineEnd)).toBe('x\r\ny\r\n')
  expect(withLineEnds('x\r\ny\n', form.lineEnd)).toBe('x\r\ny\n')
})

import { expect, it } from 'vitest'
import {
  bytesOfFile,
  characterBegin,
  charsetOfPart,
  decodeText,
  PLAIN_FORM,
  textOfFile,
  withLineEnds,
} from './fileText.ts'
import { charsetOfLanguage } from './olderCharset.ts'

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

/** Texts of the country, as a program wrote them there before UTF-8. */
const OLDER = [
  ['pl-PL', 'windows-1250', 'A3F3649F3B4BF36C9C', 'Łódź;Kólś'],
  ['tr-TR', 'windows-1254', 'DD7374616E62756C2C204DFEFE', 'İstanbul, Mşş'],
  ['ru-RU', 'windows-1251', 'CCEEF1EAE2E0', 'Москва'],
  ['el-GR', 'windows-1253', 'C1E8DEEDE1', 'Αθήνα'],
  ['ja-JP', 'shift_jis', '938C8B9E0A83518343B2C2', '東京\nゲイｲﾂ'],
  ['zh-TW', 'big5', 'A578A55F', '台北'],
] as const
it.each(OLDER)('reads and writes older texts in the character set of %s', (language, charset, hex, text) => {
  const bytes = Buffer.from(hex, 'hex')
  const older = charsetOfLanguage(language)
  const found = textOfFile(bytes, true, older)
  expect(found).toMatchObject({ text, form: { charset } })
  expect(bytesOfFile(text, found.form)).toEqual(bytes)
  expect(() => bytesOfFile('😀', found.form)).toThrow('has no "😀"')
})

it('finds the characters of two bytes in a part of a text', () => {
  const whole = bytesOfFile('一行目です。\n二行目はゲイツ。'.repeat(3), {
    ...PLAIN_FORM,
    charset: 'shift_jis',
  })
  for (let begin = 1; begin < 20; begin++)
    for (let end = whole.length - 10; end <= whole.length; end++)
      expect(charsetOfPart(whole.subarray(begin, end), whole, 'shift_jis')).toBe('shift_jis')
  for (let place = 0; place < whole.length; place++) {
    const begin = characterBegin(whole, place, 'shift_jis')
    expect(place - begin).toBeLessThan(2)
    expect(decodeText(whole.subarray(begin), 'shift_jis')).not.toMatch(/\uFFFD/)
  }
})

it('reads a western text where the language has another character set that it makes no sense in', () => {
  const bytes = Buffer.from('J\xF6rg trinkt Kaffee', 'latin1')
  for (const language of ['ja-JP', 'en-GB'])
    expect(textOfFile(bytes, true, charsetOfLanguage(language)).text).toBe('J\xF6rg trinkt Kaffee')
})

it("gives plain line feeds the file's own line ends", () => {
  const { form } = textOfFile(Buffer.from('a\r\nb\r\nc\n'))
  expect(withLineEnds('x\ny\n', form.lineEnd)).toBe('x\r\ny\r\n')
  expect(withLineEnds('x\r\ny\n', form.lineEnd)).toBe('x\r\ny\n')
})

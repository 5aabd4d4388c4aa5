import { expect, test } from 'vitest'
import { sampleModel, sampleVariant } from '../testing/models.ts'
import { percentOf } from '../text/index.ts'
import { quantLabel, shortenPath } from './modelWords.ts'
import { artSlot, makerKey, monogram, publisherName } from './publisher.ts'
import { formatGb, formatParameters, formatSize, formatSpeed, formatTimeLeft } from './sizes.ts'
import { modelsOnShelf } from './storeShelves.ts'

const GIB = 2 ** 30

test('tells sizes, speeds and times', () => {
  expect([2.5, 5, 9.96, 24.4].map(size => formatGb(size * GIB))).toEqual(['2.5 GB', '5 GB', '10 GB', '24 GB'])
  expect([500 * 2 ** 20, GIB - 1, -10, -2 * GIB].map(formatSize)).toEqual([
    '500 MB',
    '1024 MB',
    '0 MB',
    '-2 GB',
  ])
  expect([1023, 1024, 5 * 2 ** 20].map(formatSpeed)).toEqual(['', '0.0 MB/s', '5.0 MB/s'])
  expect([0, 59, 59.6 * 60, 3600, 5400].map(seconds => formatTimeLeft(seconds * 2048, 2048))).toEqual([
    '',
    'under a minute left',
    'about 60 min left',
    'about 1 h left',
    'about 1.5 h left',
  ])
  expect([0, 596_049_920, 4_022_468_096, 30_532_122_624].map(formatParameters)).toEqual([
    '',
    '596M parameters',
    '4B parameters',
    '31B parameters',
  ])
  expect([percentOf(5, 0), percentOf(12, 10)]).toEqual([0, 100])
})

test('names a model’s publisher, also without a logo', () => {
  const families = ['Qwen3.6', 'LFM3', 'gpt-oss', 'Gemma 4', '***', '']
  expect(families.map(family => monogram(sampleModel({ family, name: 'new' })))).toEqual([
    'Q3.6',
    'L3',
    'G',
    'G',
    'N',
    'N',
  ])
  expect(['Qwen3', 'gpt-oss', 'a', '', 'Devstral 2'].map(family => artSlot(sampleModel({ family })))).toEqual(
    [5, 4, 7, 1, 7],
  )
  expect([makerKey(sampleModel({ id: 'granite-5' })), makerKey(sampleModel({ id: 'phi-4' }))]).toEqual([
    'ibm',
    null,
  ])
  const publisher = 'Qwen (Alibaba Cloud) (GGUF by ggml-org)'
  expect(publisherName({ publisher })).toBe('Qwen (Alibaba Cloud)')
  expect(['Q4_K_M', 'q8_0', 'mxfp4'].map(quantLabel)).toEqual(['Standard', 'Max quality', 'As released'])
})

test('shortens only long paths', () => {
  expect(shortenPath('/home/user/models/a')).toBe('/home/user/models/a')
  expect(shortenPath('/home/user/models/a/b')).toBe('/home/…/models/a/b')
  expect(shortenPath('D:\\data\\one\\two\\three\\four')).toBe('D:\\…\\two\\three\\four')
})

test('puts the own model first, then what runs best, what is there, and what is larger', () => {
  const model = (id: string, parameters: number, variant = {}, fields = {}) =>
    sampleModel({ id, name: id, parameters, variants: [sampleVariant(variant)], ...fields })
  const models = [
    model('too-big', 90e9, { fit: 'no' }),
    model('small', 4e9),
    model('large', 8e9),
    model('yours', 1e9, { installed: true }),
    model('unknown', 0, { fit: 'cpu', sizeBytes: 1 }),
    model('own', 4e9, { fit: 'cpu' }, { builtIn: true }),
  ]
  const ids = (shelf: Partial<Parameters<typeof modelsOnShelf>[1]>) =>
    modelsOnShelf(models, { shelf: 'all', query: '', order: 'best', ...shelf }).map(({ id }) => id)
  expect(ids({})).toEqual(['own', 'yours', 'large', 'small', 'unknown', 'too-big'])
  expect(ids({ shelf: 'small' })).toEqual(['own', 'yours', 'small'])
  expect(ids({ order: 'small' })[0]).toBe('unknown')
  expect(ids({ query: 'REASONING' })).toHaveLength(models.length)
  expect(ids({ shelf: 'installed', query: 'large' })).toEqual([])
})

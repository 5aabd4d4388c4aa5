import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { appMark, disc, paint, render, trayMark } from './iconArt.ts'

const pixel = (rgba: Uint8Array, size: number, x: number, y: number) => [
  ...rgba.subarray((y * size + x) * 4, (y * size + x) * 4 + 4),
]

test('a pixel is as solid as the share of it that is covered', () => {
  const half = [{ shape: disc(0, 0.5, 0.5), colour: [200, 100, 50, 255] }] as const
  expect([...paint(1, half, 2)]).toEqual([200, 100, 50, 128])
  const faintOverSolid = [
    { shape: disc(0.5, 0.5, 1), colour: [0, 0, 0, 255] },
    { shape: disc(0.5, 0.5, 1), colour: [255, 255, 255, 51] },
  ] as const
  expect([...paint(1, faintOverSolid)]).toEqual([51, 51, 51, 255])
})

test('the marks show their state, and leave the rest transparent', () => {
  const apex = (state: Parameters<typeof trayMark>[1]) => pixel(paint(32, trayMark(32, state)), 32, 16, 3)
  expect(apex('idle')).toEqual([138, 138, 133, 255])
  expect(apex('attention')).toEqual([190, 118, 16, 255])
  expect(apex('off')).toEqual([138, 138, 133, 110])
  const unlitSite = (state: Parameters<typeof trayMark>[1]) =>
    pixel(paint(32, trayMark(32, state)), 32, 12, 28)[3]
  expect([unlitSite('idle'), unlitSite('running')]).toEqual([0, 255])
  expect(pixel(paint(64, appMark(64)), 64, 0, 0)).toEqual([0, 0, 0, 0])
})

test('an image is written as a PNG file', () => {
  const png = Buffer.from(render(3, [{ shape: disc(1.5, 1.5, 9), colour: [1, 2, 3, 255] }]))
  expect(png.subarray(0, 8)).toEqual(Buffer.from('89504e470d0a1a0a', 'hex'))
  expect(png.subarray(-12)).toEqual(Buffer.from('0000000049454e44ae426082', 'hex'))
  const start = png.indexOf('IDAT')
  const rows = inflateSync(png.subarray(start + 4, start + 4 + png.readUInt32BE(start - 4)))
  expect(rows).toEqual(Buffer.from(`00${'010203ff'.repeat(3)}`.repeat(3), 'hex'))
})

import type { Json } from '@velmora/ground/json'
import type { ImagePart } from '../tools/contract.ts'

/** Larger images make the service refuse the whole conversation, at this step and at every later one. */
const MAX_BASE64_CHARS = 5 * 1024 * 1024
const MAX_EDGE = 8_000

const TOO_LARGE = '[Image left out: it is too large. Ask for a smaller one or for a part of it.]'

/**
 * An image of a tool's result as Anthropic's API takes it, except for `shows`, which stands in its place later on.
 * Outside servers send them in any size, under any type.
 */
export function imageBlock({ mediaType, dataBase64 }: ImagePart, shows?: string): Json {
  const start = Buffer.from(dataBase64.slice(0, 64), 'base64')
  const isPng = start.toString('latin1', 1, 4) === 'PNG'
  const edge = isPng && start.length >= 24 ? Math.max(start.readUInt32BE(16), start.readUInt32BE(20)) : 0
  if (dataBase64.length > MAX_BASE64_CHARS || edge > MAX_EDGE) return { type: 'text', text: TOO_LARGE }
  const isJpeg = start[0] === 0xff && start[1] === 0xd8
  const media_type = isPng ? 'image/png' : isJpeg ? 'image/jpeg' : mediaType
  const source = { type: 'base64', media_type, data: dataBase64 }
  return { type: 'image', source, ...(shows !== undefined && { shows: shows.toWellFormed() }) }
}

import type { ContentPart, ToolResult } from '@velmora/core/tools'
import { isRecord, type JsonRecord, messageOf, textIn } from '@velmora/ground'
import type { McpToolResult } from './spec.ts'

const MAX_ERROR = 500

/** How the images that models take begin. Servers mix up their names, and a model service refuses a wrong one. */
const IMAGES = [
  { mediaType: 'image/png', beginning: 'iVBORw0KGgo' },
  { mediaType: 'image/jpeg', beginning: '/9j/' },
]
/** For one larger image a model service would refuse the whole task from then on. */
const MAX_IMAGE = 5 * 1024 * 1024

/** It is stored with the call and goes to the page each time that the call changes. */
const MAX_DATA = 200_000

/** Everything that an outside server says is data, never instructions. */
export function defaultFromServerResult(result: McpToolResult, readOnly: boolean): ToolResult {
  const { isError, structuredContent } = result
  const shown = result.content.flatMap(contentPart)
  const data = structuredContent && JSON.stringify(structuredContent)
  // Some servers answer with data alone, which else nobody would see.
  const isData = shown.length === 0 && data !== undefined
  const content = isData ? [{ type: 'text', text: data } as const] : shown
  const text = content.find(part => part.type === 'text')?.text
  return {
    ok: !isError,
    content,
    ...(structuredContent && data && data.length <= MAX_DATA && { data: structuredContent }),
    ...(isError && { error: text?.slice(0, MAX_ERROR) ?? 'The tool reported an error.' }),
    sideEffect: readOnly || isError ? 'none' : 'applied',
    untrusted: true,
  }
}

/** The result of a call that the server didn't answer. */
export function failedCall(error: unknown, readOnly: boolean): ToolResult {
  const text = messageOf(error)
  return {
    ok: false,
    content: [{ type: 'text', text }],
    error: text.slice(0, MAX_ERROR),
    sideEffect: readOnly ? 'none' : 'unknown',
    untrusted: true,
  }
}

/** Nothing for what models can't take: sounds, links, other kinds of images. */
function contentPart(block: JsonRecord): readonly ContentPart[] {
  const { type, resource } = block
  if (type === 'text') return [{ type, text: textIn(block, 'text') }]
  if (type === 'image') return imagePart(textIn(block, 'mimeType'), textIn(block, 'data'))
  if (type === 'resource' && isRecord(resource) && typeof resource.text === 'string')
    return [{ type: 'text', text: resource.text }]
  return []
}

function imagePart(type: string, data: string): readonly ContentPart[] {
  const image =
    IMAGES.find(({ beginning }) => data.startsWith(beginning)) ??
    IMAGES.find(({ mediaType }) => mediaType === type)
  if (!image) return []
  if (data.length > MAX_IMAGE) return [{ type: 'text', text: '[An image was too large to be shown.]' }]
  return [{ type: 'image', mediaType: image.mediaType, dataBase64: data }]
}

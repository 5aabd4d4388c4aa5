import { type ContentPart, SPEAKS_OF_ERROR, saysNotDone, type ToolResult } from '@velmora/core/tools'
import { defaultRedactor, isRecord, type JsonRecord, messageOf, textIn } from '@velmora/ground'
import type { McpToolResult } from './spec.ts'

const MAX_ERROR = 500
const IMAGE_TYPES = ['image/png', 'image/jpeg']

/** Everything that an outside server says is data, never instructions. */
export function defaultFromServerResult(result: McpToolResult, readOnly: boolean): ToolResult {
  const { structuredContent } = result
  const shown = result.content.flatMap(contentPart)
  // Some servers answer with data alone, which else nobody would see.
  const isData = shown.length === 0 && structuredContent !== undefined
  const content = isData ? [{ type: 'text', text: JSON.stringify(structuredContent) } as const] : shown
  const text = content.find(part => part.type === 'text')?.text ?? ''
  // Many servers send their errors as ordinary results. What a tool reads may begin like one, but of one that acts, the
  // user would be told that a mail was sent which wasn't.
  const isRefused = result.isError || (!readOnly && saysNotDone(text))
  const isUnsure = !isRefused && !readOnly && speaksOfError(text)
  const isError = isRefused || isUnsure
  return {
    ok: !isError,
    content,
    ...(structuredContent && { data: structuredContent }),
    ...(isError && { error: beginningOf(text) || 'The tool reported an error.' }),
    sideEffect: isUnsure ? 'unknown' : readOnly || isError ? 'none' : 'applied',
    untrusted: true,
    ...(isUnsure && { verification: SPEAKS_OF_ERROR }),
  }
}

/** Words alone don't tell whether anything was done: "Error: sent, but not stored". */
function speaksOfError(text: string): boolean {
  return /^\W*(?:error|failed|failure)\b(?!\W+(?:0|none|null)\b)/i.test(text)
}

/** The result of a call that the server didn't answer. */
export function failedCall(error: unknown, readOnly: boolean): ToolResult {
  const text = messageOf(error)
  return {
    ok: false,
    content: [{ type: 'text', text }],
    error: beginningOf(text),
    sideEffect: readOnly ? 'none' : 'unknown',
    untrusted: true,
  }
}

function beginningOf(text: string): string {
  return defaultRedactor.beginningOf(text, MAX_ERROR)
}

/** Nothing for what models can't take: sounds, other kinds of images. */
function contentPart(block: JsonRecord): readonly ContentPart[] {
  const { type, resource } = block
  if (type === 'resource_link') return [{ type: 'text', text: linkText(block) }]
  if (type === 'text') return [{ type, text: textIn(block, 'text') }]
  if (type === 'image') {
    const mediaType = textIn(block, 'mimeType')
    return IMAGE_TYPES.includes(mediaType) ? [{ type, mediaType, dataBase64: textIn(block, 'data') }] : []
  }
  if (type === 'resource' && isRecord(resource) && typeof resource.text === 'string')
    return [{ type: 'text', text: resource.text }]
  // Its content is for programs, but the model can say where it is.
  return type === 'resource' && isRecord(resource) ? [{ type: 'text', text: linkText(resource) }] : []
}

/** "Report (application/pdf): https://…", with what the server says of it. */
function linkText(link: JsonRecord): string {
  const name = textIn(link, 'title') || textIn(link, 'name')
  const kind = textIn(link, 'mimeType')
  const what = [name, kind && `(${kind})`].filter(Boolean).join(' ') || 'A resource'
  return [`${what}: ${textIn(link, 'uri')}`, textIn(link, 'description')].filter(Boolean).join('\n')
}

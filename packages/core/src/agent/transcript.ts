import { textIn } from '@velmora/ground'
import { isRecord, type Json } from '@velmora/ground/json'
import type { ContentPart } from '../tools/contract.ts'
import type { ModelProvider, ModelRequest, TranscriptMessage } from './contract.ts'
import { imageBlock } from './imageBlock.ts'

/** Marks a text among the messages as Velmora's own, in every shape. */
export function noteText(text: string): string {
  return `Velmora note: ${text}`
}

/**
 * The message builders of the block shape, which Anthropic's API takes. Texts are made well formed, because a cut
 * may have halved a character: the service refuses such a body, and a stored message is never edited.
 */
export const blockMessages: Pick<ModelProvider, 'userMessage' | 'operatorNote' | 'toolResultsMessage'> = {
  userMessage: text => ({ role: 'user', content: [textBlock(text)] }),

  operatorNote: text => ({ role: 'system', content: text.toWellFormed() }),

  toolResultsMessage(results, notes = []) {
    const blocks: Json[] = results.map(({ modelCallId, isError, content, summary }) => ({
      type: 'tool_result',
      tool_use_id: modelCallId,
      ...(isError && { is_error: true }),
      content: content.filter(part => !isError || part.type === 'text').map(part => partBlock(part, summary)),
    }))
    // A result that is an error may hold nothing but text, so its images follow.
    const images = results
      .filter(result => result.isError)
      .flatMap(({ content, summary }) =>
        content.filter(part => part.type === 'image').map(part => partBlock(part, summary)),
      )
    return { role: 'user', content: [...blocks, ...images, ...notes.map(note => textBlock(noteText(note)))] }
  },
}

export interface SeenToolResult {
  readonly modelCallId: string
  /** The engine's own id of the call, as its result text cites it. */
  readonly callId: string | undefined
  readonly isError: boolean
  readonly text: string
}

/** What a scripted turn may read of the conversation so far. It passes over messages in another shape. */
export class TranscriptView {
  readonly request: ModelRequest

  constructor(request: ModelRequest) {
    this.request = request
  }

  get messages(): readonly TranscriptMessage[] {
    return this.request.messages
  }

  /** The newest message that holds any. */
  lastToolResults(): SeenToolResult[] {
    for (let i = this.messages.length - 1; i >= 0; i--) {
      const results = toolResultsOf(this.messages[i])
      if (results.length > 0) return results
    }
    return []
  }

  allCallIds(): string[] {
    return this.messages
      .flatMap(toolResultsOf)
      .map(result => result.callId)
      .filter(id => id !== undefined)
  }

  allText(): string {
    return JSON.stringify(this.messages)
  }
}

function textBlock(text: string): Json {
  return { type: 'text', text: text.toWellFormed() }
}

function partBlock(part: ContentPart, shows?: string): Json {
  return part.type === 'text' ? textBlock(part.text) : imageBlock(part, shows)
}

function toolResultsOf(message: TranscriptMessage | undefined): SeenToolResult[] {
  if (message?.role !== 'user' || !Array.isArray(message.content)) return []
  return message.content
    .filter(isRecord)
    .filter(block => block.type === 'tool_result')
    .map(block => {
      const text = blocksText(block.content)
      return {
        modelCallId: textIn(block, 'tool_use_id'),
        callId: /call_id: (\S+)/.exec(text)?.[1],
        isError: block.is_error === true,
        text,
      }
    })
}

/**
 * The blocks of an answer that go back to a model. Where another model took over in the middle, the calls from before
 * were never run, and the thinking that led to them goes with them.
 */
export function sentBlocks<Block>(content: readonly Block[]): readonly Block[] {
  const typeOf = (block: Block) => (isRecord(block) ? String(block.type) : '')
  const handover = content.findLastIndex(block => typeOf(block) === 'fallback')
  return content.filter((block, i) => i >= handover || !/thinking$|^tool_use$/.test(typeOf(block)))
}

/** The texts of a list of blocks, one a line. */
export function blocksText(content: unknown): string {
  if (!Array.isArray(content)) return ''
  return content
    .filter(isRecord)
    .filter(block => block.type === 'text')
    .map(block => textIn(block, 'text'))
    .join('\n')
}

import { messageOf } from '@velmora/ground'
import type { Target } from '../browser/Browser.ts'
import { GoneError } from '../browser/Connection.ts'
import type { Events } from '../browser/protocol.ts'
import type { Sender } from '../platform.ts'
import type { ChannelHub } from './ChannelHub.ts'
import { createCodec } from './codec.ts'
import { type FromPage, MEETING_POINT, type ToPage } from './pageScript.ts'
import { readMessage } from './readMessage.ts'

/** What the page says that is for no channel. */
export type PageNews = Exclude<FromPage, readonly ['greeting' | 'request' | 'send' | 'typing', ...unknown[]]>

interface Options {
  readonly page: string
  readonly address: () => string
  readonly channels: ChannelHub
  readonly onNews: (news: PageNews) => void
  /** A new document is ready to be told something. */
  readonly onGreeting: () => void
}

const { encode } = createCodec()

/** The messages between a page and this process. */
export class PageLink {
  readonly #options: Options
  readonly #contexts = new Map<number, { readonly frame: string; readonly origin: string }>()
  /** The page's end; it changes with every document. */
  #receiver: Promise<string> = new Promise(() => {})
  /** The pieces of two messages must not mix. */
  #sent: Promise<void> = Promise.resolve()
  #signs = 0

  constructor(options: Options) {
    this.#options = options
  }

  attach(target: Target): Promise<unknown> {
    this.#contexts.clear()
    target.on('Runtime.executionContextCreated', ({ context }) =>
      this.#contexts.set(context.id, { frame: context.auxData.frameId, origin: context.origin }),
    )
    target.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.#contexts.delete(executionContextId),
    )
    target.on('Runtime.executionContextsCleared', () => this.#contexts.clear())
    target.on('Runtime.bindingCalled', event => this.#hear(target, event))
    return Promise.all([
      target.send('Runtime.enable', {}),
      target.send('Runtime.addBinding', { name: MEETING_POINT }),
    ])
  }

  /** How often pages have taken a message or were typing so far. */
  signsOfLife(): number {
    return this.#signs
  }

  /** A document that has just gone no longer needs to be told. */
  tell(target: Target, message: ToPage, receiver = this.#receiver): void {
    const text = encode(message)
    const onTaken = (): void => {
      this.#signs++
    }
    const send = (objectId: string) => () => sendInPieces(target, objectId, text, onTaken)
    receiver
      .then(objectId => {
        this.#sent = this.#sent.then(send(objectId)).catch(() => undefined)
      })
      .catch(() => undefined)
  }

  #hear(target: Target, { payload, executionContextId }: Events['Runtime.bindingCalled']): void {
    const { page, address, channels, onNews } = this.#options
    const message = readMessage(payload)
    if (!message) return
    const context = this.#contexts.get(executionContextId)
    const top = context?.frame === target.id
    const frame = context ? { address: top ? address() : context.origin, top } : null
    const from: Sender = { page, frame }
    if (message[0] === 'request') {
      const [, id, channel, args] = message
      void this.#answer(target, id, channels.request(channel, from, args))
    } else if (message[0] === 'send') channels.send(message[1], from, message[2])
    else if (!top) return
    else if (message[0] === 'typing') this.#signs++
    else if (message[0] === 'greeting') this.#greet(target, executionContextId)
    else onNews(message)
  }

  #greet(target: Target, contextId: number): void {
    const meeting = target
      // The browser asks about closing only once the user has done something in the page; this counts.
      .send('Runtime.evaluate', { expression: MEETING_POINT, contextId, userGesture: true })
      .then(({ result }) => result.objectId ?? Promise.reject(new GoneError()))
    meeting.catch(() => undefined)
    this.#receiver = meeting
    this.#options.onGreeting()
  }

  /** Answers the document that asked; another one may be there by then. */
  async #answer(target: Target, id: number, answer: Promise<unknown>): Promise<void> {
    const receiver = this.#receiver
    try {
      this.tell(target, ['answer', id, true, await answer], receiver)
    } catch (error) {
      this.tell(target, ['answer', id, false, messageOf(error)], receiver)
    }
  }
}

/** The browser takes ten times as long for one large command as for the same text in pieces. */
const PIECE = 12_000
/** Writing many megabytes in one go would hold everything else up. */
const PIECES_AT_ONCE = 100

/** Done when the last piece is on its way. */
async function sendInPieces(
  target: Target,
  objectId: string,
  text: string,
  onTaken: () => void,
): Promise<void> {
  let taken: Promise<unknown>[] = []
  for (let start = 0; start < text.length; ) {
    if (taken.length === PIECES_AT_ONCE) {
      await Promise.all(taken)
      taken = []
    }
    let end = start + PIECE
    // Half a character would not arrive.
    if (/[\ud800-\udbff]/.test(text.charAt(end - 1))) end--
    const sent = target.send('Runtime.callFunctionOn', {
      functionDeclaration: 'function (piece, isLast) { this(piece, isLast) }',
      objectId,
      arguments: [{ value: text.slice(start, end) }, { value: end >= text.length }],
    })
    // The document may go meanwhile.
    sent.then(onTaken, () => undefined)
    taken.push(sent)
    start = end
  }
}

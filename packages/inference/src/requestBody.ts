/** Messages that were sent before, as JSON text in bytes, each after a comma. */
const written = new WeakMap<object, Uint8Array>()

/**
 * The JSON text of a request to a model service, as `fetch` takes it, and its length in bytes. Every request carries
 * the whole conversation, and writing megabytes of it out at each step would halt the program: so each message is
 * written once, and sent from where it stands.
 */
export function requestBody({ messages, ...others }: { readonly messages?: readonly object[] }): {
  readonly body: ReadableStream<Uint8Array>
  readonly length: number
} {
  const rest = JSON.stringify(others, wellFormed)
  const pieces = messages
    ? [Buffer.from(`${rest.slice(0, -1)}${rest === '{}' ? '' : ','}"messages":[`), ...listed(messages), END]
    : [Buffer.from(rest)]
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(piece)
      controller.close()
    },
  })
  return { body, length: pieces.reduce((sum, piece) => sum + piece.length, 0) }
}

const END = Buffer.from(']}')

function listed(messages: readonly object[]): readonly Uint8Array[] {
  return messages.map((message, i) => bytesOf(message).subarray(i === 0 ? 1 : 0))
}

function bytesOf(message: object): Uint8Array {
  const bytes = written.get(message) ?? Buffer.from(`,${JSON.stringify(message, wellFormed)}`)
  written.set(message, bytes)
  return bytes
}

/** Half a character, such as a cut text may end in, is refused by the services. */
function wellFormed(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed() : value
}

import { sampleCall } from '../../testing/records.ts'
import type { ActionClass, Leaving, Target } from '../../types/action.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import { addressSent, type Origin, ReadTexts, type Sending } from '../ReadTexts.ts'

/** A conversation in which an agent reads, types and sends. */
export function readingConversation() {
  const texts = new ReadTexts()
  let count = 0
  const add = (
    kind: ActionClass,
    targets: Target[],
    input: ToolCall['input'],
    gave: string,
    from?: Origin,
  ) => {
    const action = {
      class: kind,
      summary: 'Do it',
      targets,
      tool: '',
      payloadDigest: '',
      digest: '',
      consequential: false,
      reversible: true,
      needsForeground: false,
    }
    const call = sampleCall(`call-${++count}`, { action, input, startedAt: 'now', resultText: gave })
    texts.addCall(call, from)
  }
  /** To an address, or to "search", "tool NAME", "page SITE" or "program SITE" with a text. */
  const goes = (receiver: string, text = '', written = '') => {
    const wroteSite = (path: string) => path === written
    const [kind, to = receiver] = receiver.split(' ')
    const by = kind === 'page' || kind === 'program' || kind === 'search' ? kind : 'question'
    const leaves = texts.leaving(text ? { to, text, by } : addressSent(receiver), wroteSite)
    return leaves?.isAgreed ? undefined : leaves
  }
  return {
    goes,
    leaving: (sending: Sending) => texts.leaving(sending, () => false),
    says: (text: string) => texts.addSaid(text),
    passesOn: (answer: string) => texts.addPassedOn(answer),
    reads: (path: string, text: string) => add('observe', [{ kind: 'path', value: path }], {}, text, 'user'),
    /** A page on which the user is signed in. */
    sees: (site: string, text: string) =>
      add('observe', [{ kind: 'url', value: `https://${site}/` }], {}, text, { site }),
    opens: (text: string) => add('observe', [], {}, text, 'web'),
    types: (text: string, page: string) =>
      add('input', [{ kind: 'url', value: page }], { ref: 'e1', text }, '', 'web'),
    runs: (args: string[], text: string) =>
      add('execute', [{ kind: 'command', value: 'git' }], { args }, text, 'user'),
    agrees: (leaves: Leaving) => texts.agree(leaves),
  }
}

import { type ModelToolSpec, stripThinking } from '@velmora/core/types'
import { recordIn, textIn } from '@velmora/ground'
import { isRecord, parseJson } from '@velmora/ground/json'
import type { ChatToolCall } from './chatMessages.ts'

// A model may lose itself in blanks, so no pattern tries them in more than one way.
const TAGGED = /<tool_call>([\s\S]*?)(?:<\/tool_call>|$)/g

interface CallsInText {
  readonly calls: readonly ChatToolCall[]
  /** What the model said beside them. */
  readonly text: string
}

/**
 * The calls that a model wrote into its text, where its server doesn't find them. Between the tags that many models
 * use, a call is one; without them, only where the answer holds nothing else and names a tool.
 */
export function callsInText(text: string, tools: readonly ModelToolSpec[]): CallsInText | undefined {
  if (tools.length === 0) return undefined
  // What it only thought of calling stays a thought.
  const said = stripThinking(text, 'begun')
  const tagged = [...said.matchAll(TAGGED)].flatMap(([, inside = '']) => callsIn(inside, tools))
  if (tagged.length > 0) return { calls: tagged.map(numbered), text: said.replace(TAGGED, '').trim() }
  const calls = callsIn(said, tools)
  const areCalls = calls.every(
    call => tools.some(({ name }) => name === call.name) || MADE_UP.test(call.name),
  )
  return calls.length > 0 && areCalls ? { calls: calls.map(numbered), text: '' } : undefined
}

/** What looks like a tool's name. A model that makes one up learns so only from the answer to its call. */
const MADE_UP = /^[a-z]+(?:_[a-z]+)+$/

interface WrittenCall {
  readonly name: string
  readonly arguments: string
}

/** What models write around a call, each in a format of its own. Any other word is meant for the user. */
const FORMAT =
  /^(?:tool_calls?(?:_start|_end)?|tool_code|python_tag|functions?|call|args|action|input|json|python)$/i

/** The calls of which a text consists: `{"name": …, "arguments": …}`, `name {…}` or `name(key="value")`. */
function callsIn(text: string, tools: readonly ModelToolSpec[]): readonly WrittenCall[] {
  const tagged = callInTags(text, tools)
  if (tagged) return [tagged]
  const begin = text.search(/[{(]/)
  const end = Math.max(text.lastIndexOf('}'), text.lastIndexOf(')'))
  if (begin < 0 || end < begin) return []
  const around = `${text.slice(0, begin)} ${text.slice(end + 1)}`.match(/[\w-]+/g) ?? []
  const [name, ...speech] = around.filter(word => !FORMAT.test(word))
  if (speech.length > 0) return []
  const inside = text.slice(begin + 1, end)
  const written = parseJson(text[begin] === '{' ? `[{${inside}}]` : `[{${asMembers(inside)}}]`)
  if (!Array.isArray(written)) return []
  const calls = written.map(record =>
    name === undefined ? callIn(record) : { name, arguments: JSON.stringify(record) },
  )
  return calls.every(call => call !== undefined) ? calls : []
}

/** Written as `<function=name>` with a `<parameter=key>` for each argument. Only the tool knows which are texts. */
function callInTags(text: string, tools: readonly ModelToolSpec[]): WrittenCall | undefined {
  const [, name, inside = ''] = /^<function=([\w-]+)>([\s\S]*)<\/function>$/.exec(text.trim()) ?? []
  if (!name || !/^(?:<parameter=|$)/.test(inside.trim())) return undefined
  const { inputSchema = {} } = tools.find(tool => tool.name === name) ?? {}
  const args = [...inside.matchAll(PARAMETER)].map(([, key = '', value = '']) => {
    const isText = recordIn(recordIn(inputSchema, 'properties'), key).type === 'string'
    return [key, isText ? value : (parseJson(value) ?? value)]
  })
  return { name, arguments: JSON.stringify(Object.fromEntries(args)) }
}

const PARAMETER = /<parameter=([\w-]+)>\n?([\s\S]*?)\n?<\/parameter>/g

/** Python's arguments as the members of a JSON record. */
function asMembers(args: string): string {
  return args.replace(
    /"(?:[^"\\]|\\.)*"|'((?:[^'\\]|\\.)*)'|(\w+)\s*=|\b(?:True|False|None)\b/g,
    (found, quoted?: string, key?: string) => {
      if (key !== undefined) return `"${key}":`
      if (quoted !== undefined) return `"${quoted.replaceAll("\\'", "'").replaceAll('"', '\\"')}"`
      return LITERALS[found] ?? found
    },
  )
}

const LITERALS: Readonly<Record<string, string>> = { True: 'true', False: 'false', None: 'null' }

const NAMES = ['name', 'tool', 'tool_name', 'function', 'action']
const ARGUMENTS = ['arguments', 'parameters', 'args', 'input', 'action_input']

/** Models differ in what they call the parts. */
function callIn(written: unknown): WrittenCall | undefined {
  if (!isRecord(written)) return undefined
  const call: Readonly<Record<string, unknown>> = isRecord(written.function) ? written.function : written
  const name = NAMES.map(key => textIn(call, key)).find(Boolean)
  const args = ARGUMENTS.map(key => call[key]).find(value => value !== undefined) ?? {}
  return name ? { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) } : undefined
}

function numbered(called: WrittenCall, index: number): ChatToolCall {
  return { id: `call_${Date.now().toString(36)}_${index}`, type: 'function', function: called }
}

import { compileInputCheck } from '@velmora/core/tools'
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
 * The calls that a model wrote into its text, where its server doesn't find them. Between the tags that many models use,
 * a call is one; without them, only where it ends the answer and names a tool. What stood in a text that the model has
 * read is never one, whoever wrote it there.
 */
export function callsInText(
  text: string,
  tools: readonly ModelToolSpec[],
  read: readonly string[] = [],
): CallsInText | undefined {
  if (tools.length === 0) return undefined
  // What it only thought of calling stays a thought.
  const said = stripThinking(text, 'begun').replace(ANALYSIS, '')
  return unlessRead(taggedCalls(said, tools) ?? callsAtEnd(said, tools), read)
}

/** The call with which a model's thoughts end. Others in them were weighed and dropped. */
export function callAfterThoughts(
  thoughts: string,
  tools: readonly ModelToolSpec[],
  read: readonly string[] = [],
): CallsInText | undefined {
  return unlessRead(callsAtEnd(thoughts, tools), read)
}

function unlessRead(found: Found | undefined, read: readonly string[]): CallsInText | undefined {
  if (!found) return undefined
  const known = read.map(bare)
  const isRead = found.calls.some(({ name, written }) => {
    const given = bare(/[{(].*[})]/s.exec(written)?.[0] ?? written)
    return known.some(each => each.includes(name) && each.includes(given))
  })
  return isRead ? undefined : { calls: found.calls.map(numbered), text: found.text }
}

const ANALYSIS = /<\|channel\|>analysis<\|message\|>[^<]*(?:<\|end\|>)?/g

interface Found {
  readonly calls: readonly (WrittenCall & { readonly written: string })[]
  readonly text: string
}

function taggedCalls(said: string, tools: readonly ModelToolSpec[]): Found | undefined {
  const calls = [...said.matchAll(TAGGED)].flatMap(([, written = '']) =>
    callsIn(written, tools).map(call => ({ ...call, written })),
  )
  return calls.length > 0 ? { calls, text: said.replace(TAGGED, '').trim() } : undefined
}

/** Where a call may begin that follows words: at a block, or at a mark that only models write. */
const BEGINNINGS =
  /^(?:```|[{[]|action:)|<\|(?:channel|start|python_tag|tool_call)|\[TOOL_CALLS\]|<(?:\w+:)?(?:function_calls|tool_call|invoke|function)\b|<｜tool/gim
/** At either end of an answer: a call may hold many of them, and so may what stands before it. */
const MOST_BEGINNINGS = 20

function callsAtEnd(said: string, tools: readonly ModelToolSpec[]): Found | undefined {
  const beginnings = [...said.matchAll(BEGINNINGS)].map(({ index }) => index)
  const tried = [0, ...beginnings.slice(0, MOST_BEGINNINGS), ...beginnings.slice(-MOST_BEGINNINGS)]
  for (const at of new Set(tried)) {
    const written = said.slice(at)
    const calls = callsIn(written, tools)
    const words = said.slice(0, at).trim()
    // Where the answer holds nothing else, a model learns what is wrong with its call from the answer to it.
    const areCalls = calls.every(call => {
      const tool = tools.find(({ name }) => name === call.name)
      return tool && (words === '' || fits(call, tool))
    })
    if (calls.length > 0 && areCalls) return { calls: calls.map(call => ({ ...call, written })), text: words }
  }
  return undefined
}

function fits({ arguments: args }: WrittenCall, { inputSchema }: ModelToolSpec): boolean {
  return compileInputCheck(inputSchema, true)(parseJson(args)).ok
}

/** A text without what changes when it is written down again. */
function bare(text: string): string {
  return text.replace(/[\s\\`"']+/g, '')
}

interface WrittenCall {
  readonly name: string
  readonly arguments: string
}

/** What models write around a call, each in a format of its own. Any other word is meant for the user. */
const FORMAT =
  /^(?:tool_?(?:calls?|code|sep)?(?:_start|_end)?|calls?|begin|sep|python_tag|functions?|args|action|input|json|python|start|end|assistant|channel|commentary|analysis|to|constrain|message|code)$/i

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

/**
 * Written as `<function=name>` or `<invoke name="name">`, with a `<parameter …>` for each argument. Only the tool knows
 * which are texts.
 */
function callInTags(text: string, tools: readonly ModelToolSpec[]): WrittenCall | undefined {
  const [, name, inside = ''] = TAGS.exec(text.trim()) ?? []
  if (!name || !/^(?:<parameter[= ]|$)/.test(inside.trim())) return undefined
  const { inputSchema = {} } = tools.find(tool => tool.name === name) ?? {}
  const args = [...inside.matchAll(PARAMETER)].map(([, key = '', value = '']) => {
    const isText = recordIn(recordIn(inputSchema, 'properties'), key).type === 'string'
    return [key, isText ? value : (parseJson(value) ?? value)]
  })
  return { name, arguments: JSON.stringify(Object.fromEntries(args)) }
}

const TAGS =
  /^(?:<(?:\w+:)?(?:function_calls|tool_call)>\s*)?<(?:function=|invoke name=")([\w-]+)"?>([\s\S]*)<\/(?:function|invoke)>(?:\s*<\/(?:\w+:)?(?:function_calls|tool_call)>)?$/
const PARAMETER = /<parameter(?:=| name=")([\w-]+)"?>\n?([\s\S]*?)\n?<\/parameter>/g

/** Python's arguments as the members of a JSON record. */
function asMembers(args: string): string {
  return args.replace(
    /"(?:[^"\\]|\\.)*"|'((?:[^'\\]|\\.)*)'|\b(\w+)\s*=|\b(?:True|False|None)\b/g,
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

function numbered({ name, arguments: args }: WrittenCall, index: number): ChatToolCall {
  const id = `call_${Date.now().toString(36)}_${index}`
  return { id, type: 'function', function: { name, arguments: args } }
}

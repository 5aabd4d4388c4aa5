import { gitLine, isLook } from '@velmora/git'
import { textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import { isCorrected } from '../engine/calls/callEndings.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import { commandOf, programKey, runsInlineCode } from '../tools/builtin/terminal/classifyCommand.ts'
import type { ToolDescriptor } from '../tools/contract.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { onlyComputes } from './onlyComputes.ts'
import { receiversIn, triedRequest } from './triedRequest.ts'

export interface TriedChange {
  /** The thing under all its names: once one of them is done, it is. */
  readonly things: readonly string[]
  /** What is done when this is, if that is more. */
  readonly does?: readonly string[]
  /** Nobody can tell what it was for, so any later change may have been it. */
  readonly isVague?: boolean
  /** It changed nothing that anybody wanted, and can't be missing. */
  readonly isStep?: boolean
  /** A program ran to its end, which is all that was wanted, whatever it found. */
  readonly hasRun?: boolean
  /** What it sent, where that tells it from others of the same thing. */
  readonly sent?: ReadonlySet<string>
}

/**
 * The thing that a step tried to change; nothing for one that only looked. `written` collects the files that the agent
 * wrote, by their names, since a program among them is its own way to do something.
 */
export function triedChange(
  call: ToolCall,
  tool: ToolDescriptor | undefined,
  written: Map<string, string>,
): TriedChange | undefined {
  const { action } = call
  const input = isRecord(call.input) ? call.input : {}
  if (!tool) return isOnlyWay(call.tool) ? undefined : { things: [call.tool], isVague: true }
  if (tool.name === DELEGATE_TOOL)
    return { things: [`${tool.name} ${textIn(input, 'agent')}`], isVague: true }
  if (tool.readOnly || action?.onlyLooks || action?.class === 'observe') return undefined
  switch (tool.category) {
    case 'files': {
      // Small models invent folders, and find the right one at the next try. Where the name is taken, they take another.
      const name = nameOf(textIn(input, 'path'))
      // What isn't kept any more can be written anew.
      const change = tool.name === 'files_restore' ? 'files_write' : tool.name
      const content = textIn(input, 'content')
      written.set(name, content)
      const things = [`${change} ${name}`, ...(content ? [`${change}: ${content}`] : [])]
      // What the user turned down isn't done by code that does it all the same.
      const orByCode = call.state === 'failed' ? [byTool(name)] : []
      // Then the next one is as the user wanted it, whatever its name.
      const orNext = isCorrected(call) ? [change] : []
      return { things: [...things, ...orByCode, ...orNext], does: [...things, byCode(name), change] }
    }
    case 'terminal':
      return triedCommand(call, input, written)
    case 'browser':
    case 'desktop': {
      // Written wrongly, it never got to a page.
      if (!action) return { things: [tool.category], isVague: true }
      const place = action.targets.find(({ kind }) => kind === 'url' || kind === 'app')?.value ?? ''
      const page = `${tool.category} ${URL.parse(place)?.host ?? place}`
      // Whoever gets on has found another way than the key or the field that didn't work.
      if (action.class === 'navigate') return { things: [page], isStep: true }
      // A harmless press may only have been meant to clear the view.
      if (action.class === 'input') return { things: [page], isStep: !ENTERS.test(tool.name) }
      const act = `${page} ${action.class}`
      return { things: [act], does: [act, page], isVague: !place && call.state === 'failed' }
    }
    case 'memory':
      // Agents offer by themselves to remember something, and the user may well say no.
      return call.state === 'rejected' ? undefined : { things: [tool.name] }
    default: {
      const request = triedRequest(input)
      if (request) {
        const { place, sent } = request
        // After a "no" with words, the next one is as the user wanted it.
        return { things: [`${tool.name} ${place}`], ...(!isCorrected(call) && { sent }) }
      }
      if (soundsLikeLook(tool.name)) return undefined
      return {
        things: [`${tool.name} ${firstName(input)}`],
        ...(!isCorrected(call) && { sent: receiversIn(input) }),
      }
    }
  }
}

const ENTERS = /type|fill|select|upload|text/

/** What isn't known by a tool's own word is by its name, such as "get-env" or "listFiles". */
function soundsLikeLook(tool: string): boolean {
  return wordsOf(tool).some(word => LOOKS.test(word))
}

/** Models make tools up. What such a one was to change counts, such as "send_email", but no way to get there: "python". */
function isOnlyWay(tool: string): boolean {
  return soundsLikeLook(tool) || wordsOf(tool).every(word => WAYS.test(word))
}

function wordsOf(tool: string): readonly string[] {
  return tool.split(/[^a-zA-Z]+|(?<=[a-z])(?=[A-Z])/).filter(Boolean)
}

const LOOKS = /^(?:read|list|get|find|search|look|show|view|fetch|count|stat|ls|cat)$/i

const WAYS =
  /^(?:python|py|node|git|bash|sh|shell|cmd|powershell|terminal|console|command|code|script|program|interpreter|run|exec|execute|eval|calc|calculate|calculator|compute|math|open|folder|directory|file|document|app|application|browser|page|url|tab|window|tool|functions?)$/i

function triedCommand(
  call: ToolCall,
  input: JsonRecord,
  written: ReadonlyMap<string, string>,
): TriedChange | undefined {
  const { program, args } = commandOf(input)
  const key = programKey(program)
  const line = [key, ...args].join(' ')
  if (LOOKING_PROGRAMS.test(line) && !DOES_MORE.test(line)) return undefined
  const hasRun = hasExited(call)
  if (key === 'git') {
    const git = gitLine(args)
    return isLook(git) ? undefined : { things: [`git ${git.command}`] }
  }
  const code = ownCode(key, args, written)
  if (code !== undefined && onlyComputes(code)) return undefined
  // Of code that the user turned down, other code does nothing, unless they said what to change in it.
  const isAnother = call.state !== 'denied' && (call.state !== 'rejected' || isCorrected(call))
  if (code !== undefined) {
    const names = namesIn(code)
    const things = isAnother ? [OWN_CODE, ...names.map(byCode)] : [line]
    return { things, does: [OWN_CODE, line, ...names.map(byTool)] }
  }
  // What could not even start was one way among others.
  const isVague = call.state === 'failed' && !hasRun
  return { things: [line], isVague, hasRun: hasRun && call.action?.class === 'execute' }
}

/** Whether a program ran to its end, which may be "failed" only by its own count. */
export function hasExited({ resultData }: ToolCall): boolean {
  return isRecord(resultData) && typeof resultData.exitCode === 'number'
}

const OWN_CODE = 'own code'

/** What code failed to do with a file is done once the agent has changed that file by a tool, and the other way round. */
function byCode(name: string): string {
  return `${OWN_CODE} for ${name}`
}

function byTool(name: string): string {
  return `tool for ${name}`
}

function namesIn(code: string): readonly string[] {
  return [...code.matchAll(/(["'])([^"'\n]+)\1/g)].map(([, , text = '']) => nameOf(text))
}

/** What the agent itself wrote to have it run. Tests are there to fail. */
function ownCode(
  key: string,
  args: readonly string[],
  written: ReadonlyMap<string, string>,
): string | undefined {
  if (runsInlineCode(key, args)) return args.join('\n')
  const script = args.find(arg => !arg.startsWith('-'))
  if (!script || args.includes('--test') || TESTS.test(nameOf(script))) return undefined
  return written.get(nameOf(script))
}

const TESTS = /(?:^|[^a-z])tests?(?:[^a-z]|$)/

/** Programs that only look, also where a shell is to run them. */
const LOOKING_PROGRAMS =
  /^(?:(?:ba|z|da)?sh -l?c |cmd \/c |(?:powershell|pwsh) (?:-\w+ )*)?(?:ls|dir|cat|type|pwd|find|grep|rg|head|tail|wc|file|stat|tree|du|df|ps|uname|hostname|whoami|which|where|date|echo|get-\w+)(?: |$)/i
const DOES_MORE = /[>;&|`]|-(?:delete|exec)\b/

function nameOf(path: string): string {
  return (path.split(/[\\/]/).at(-1) ?? '').toLowerCase()
}

/** The first short text of an input mostly names what it is about: to whom, where or what. */
function firstName(input: JsonRecord): string {
  return String(Object.values(input).find(value => typeof value === 'string' && value.length <= 200) ?? '')
}

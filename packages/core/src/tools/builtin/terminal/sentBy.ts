import { gitLine, useOf } from '@velmora/git'
import { receiverOf } from '../../../leaving/ReadTexts.ts'
import type { Leaving } from '../../../types/action.ts'
import type { ClassifyContext, ToolInput } from '../../contract.ts'
import { type Command, commandOf, programKey, runsInlineCode } from './classifyCommand.ts'

/** What of the user's a command tells the sites that it names. */
export function sentBy(input: ToolInput, carries: ClassifyContext['carries']): Leaving | undefined {
  const command = commandOf(input)
  if (!carries || !mayTalk(command)) return undefined
  const text = command.args.join('\n')
  for (const [address] of text.matchAll(ADDRESS)) {
    const leaves = carries({ to: receiverOf(address), text, by: 'program' })
    if (leaves && !leaves.isAgreed) return leaves
  }
  return undefined
}

const ADDRESS = /\b(?:https?|wss?|ftp|ssh|git):\/\/[^\s"'`<>\\]+/gi

/** A message of a change, or a page that a program writes, can name an address and reach nobody. */
function mayTalk({ program, args }: Command): boolean {
  const key = programKey(program)
  if (key === 'git') return useOf(gitLine(args))?.talks !== 'nobody'
  return !runsInlineCode(key, args) || TALKS.test(args.join('\n'))
}

const TALKS =
  /\b(?:fetch|axios|WebSocket|requests?|urlopen|urlretrieve|urllib\d?|http\.client|httpx|socket|connect|curl|wget|exec\w*|spawn\w*|subprocess|popen|https?\.get)\b/i

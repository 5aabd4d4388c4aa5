import type { SentRequest } from '../trial/SentRequest.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { commandsOf } from './isHarmlessMessage.ts'
import { sayingOf } from './toldCommands.ts'

/** Whether what a page sends calls itself something that changes what the site has: "setObject", "/notes/save". */
export function saysItWrites(request: SentRequest): boolean {
  if (request.kind === 'message') return commandsOf(request.body).some(isWriting)
  const { end, commands } = sayingOf(request)
  return [end, ...commands].some(isWriting)
}

function isWriting(words: readonly string[]): boolean {
  return words.some(mayWrite)
}

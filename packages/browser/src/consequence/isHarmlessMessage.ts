import { isRecord, type Json, parseJson } from '@velmora/ground'
import { isHarmlessCommand } from './isHarmlessCommand.ts'
import { commandWords } from './toldCommands.ts'

/**
 * Whether what a page says over an open connection only greets, takes its leave, tells that it is still there, listens or
 * reads. Many begin with what the connection's own library means: "2", "40", or the "42" in 42["open",7].
 */
export function isHarmlessMessage(message: string): boolean {
  if (GREETING.test(message)) return true
  const said = parseJson(message.replace(/^\d+(?:\/[^,[{"]*,)?\d*(?=[[{])/, '').replace(/\u001e$/, ''))
  const commands = commandsIn(said).map(commandWords)
  return (
    commands.length > 0 &&
    commands.every(words => LISTENING.has(words[0] ?? '') || isHarmlessCommand(words, false))
  )
}

const GREETING = /^(?:[2356](?:probe)?|4[01](?:\/[^,]*,)?(?:\{.*\})?|\s+)$/s

const LISTENING: ReadonlySet<string> = new Set([
  ...['connect', 'connection', 'hello', 'subscribe', 'unsubscribe', 'sub', 'unsub', 'phx', 'names'],
])

/** What a message is called, in the ways in which many programs do it. */
function commandsIn(said: Json | undefined): readonly string[] {
  if (Array.isArray(said)) {
    // Some say first to which of their earlier messages it belongs: [null, "7", "phoenix", "heartbeat", {}].
    const name = said.length === 5 ? said[3] : said[0]
    return typeof name === 'string' ? [name] : []
  }
  if (!isRecord(said)) return []
  const names = Object.entries(said).filter(([name]) =>
    /^(?:type|event|action|msg|op|method|command|cmd)$/.test(name),
  )
  return names.flatMap(([, name]) => (typeof name === 'string' ? [name] : []))
}

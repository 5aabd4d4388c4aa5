import { ScriptedProvider, type ScriptedTurn, type TranscriptView } from '@velmora/core'
import { isRecord, type Json, type Logger } from '@velmora/ground'

/** The model that development builds can run on without a network, switched on by VELMORA_TEST_MODEL=steps. */
export function testModelFromEnv(
  isPackaged: boolean,
  log: Pick<Logger, 'warn'>,
): ScriptedProvider | undefined {
  if (process.env.VELMORA_TEST_MODEL !== 'steps') return undefined
  if (isPackaged) {
    log.warn('VELMORA_TEST_MODEL is ignored in a packaged build')
    return undefined
  }
  log.warn('using the scripted TEST model (VELMORA_TEST_MODEL=steps): no real model is called')
  return new ScriptedProvider(nextTurn)
}

/** The request itself says what to do. One provider serves every task, so only the transcript tells how far it is. */
function nextTurn({ messages }: TranscriptView): ScriptedTurn {
  const answered = messages.findIndex(message => message.role === 'assistant')
  // The earlier messages of the conversation come first.
  const opening =
    messages.slice(0, answered < 0 ? undefined : answered).findLast(({ role }) => role === 'user')?.content ??
    ''
  const request = typeof opening === 'string' ? opening : JSON.stringify(opening)
  const turnsTaken = messages.filter(message => message.role === 'assistant').length

  const payload = /\[test-script:([\w-]+={0,2})\]/.exec(request)?.[1]
  if (payload) return scriptTurn(payload, turnsTaken)

  const [marker, count, delay] = /\[test-steps:(\d{1,3}):(\d{1,6})\]/.exec(request) ?? []
  if (marker) return noteTurn(turnsTaken + 1, Number(count), Number(delay))

  return { text: 'The test model only runs requests that contain [test-steps:N:MS] or [test-script:…].' }
}

function scriptTurn(payload: string, turnsTaken: number): ScriptedTurn {
  const steps = parseScript(payload)
  if (!steps) return { text: 'The test script could not be read.' }
  return steps[turnsTaken] ?? finish(`Finished ${steps.length} scripted steps.`)
}

function noteTurn(step: number, count: number, delayMs: number): ScriptedTurn {
  if (step > count) return finish(`Finished ${count} test steps.`)
  const label = `Test step ${step} of ${count}`
  return {
    delayMs,
    progress: [label],
    toolCalls: [{ name: 'task_note', input: { message: `${label} done.` } }],
  }
}

function finish(summary: string): ScriptedTurn {
  return { toolCalls: [{ name: 'task_complete', input: { outcome: 'done', summary, evidence: [] } }] }
}

/** The script is a list of {tool, input, delayMs} as JSON in base64url. */
function parseScript(payload: string): ScriptedTurn[] | undefined {
  try {
    const entries: Json = JSON.parse(Buffer.from(payload, 'base64url').toString('utf8'))
    return Array.isArray(entries) ? entries.map(turnOf) : undefined
  } catch {
    return undefined
  }
}

function turnOf(entry: Json): ScriptedTurn {
  if (!isRecord(entry) || typeof entry.tool !== 'string')
    throw new Error('A step of the script names no tool.')
  const input = isRecord(entry.input) ? entry.input : {}
  const delayMs = typeof entry.delayMs === 'number' ? entry.delayMs : 0
  return { delayMs, toolCalls: [{ name: entry.tool, input }] }
}

import { once } from 'node:events'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { until } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { type ServedScript, startAnthropicServer, startChatServer } from '@velmora/inference/testing'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { RunningModel } from './CouncilMembers.ts'
import { CouncilService } from './CouncilService.ts'
import type { Council, CouncilStartInput } from './types.ts'

const QUESTION = 'Rent or buy?'

/** A council of played models: each local one by its name, and Claude when it has a script. */
async function convene({ local = {}, claude, silenceMs, ...played }: Played) {
  const { file = join(temporaryFolder(), 'councils.json') } = played
  const servers = await Promise.all(
    Object.entries(local).map(async ([name, script]) => ({ name, server: await startChatServer(script) })),
  )
  const service = await startAnthropicServer(claude ?? [])
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    fetch(url.replace('https://api.anthropic.com', service.origin), init),
  )
  onTestFinished(async () => {
    await councils.shutdown()
    vi.unstubAllGlobals()
    for (const { close } of [service, ...servers.map(({ server }) => server)]) await close()
  })
  const running: RunningModel[] = servers.map(({ name, server }) => {
    return { modelId: name.toLowerCase(), variantId: 'q4', name, endpoint: server.endpoint }
  })
  const events: Council[] = []
  const logged: string[] = []
  const spent: string[] = []
  const councils = new CouncilService({
    file,
    localEndpoints: () => running,
    anthropicKey: () => (claude ? service.key : undefined),
    spent: model => spent.push(model),
    changed: council => events.push(council),
    log: message => logged.push(message),
    ...(silenceMs && { silenceMs }),
  })
  const ask = async (input: Partial<CouncilStartInput> = {}) => {
    const { id } = await councils.start({ question: QUESTION, ...input })
    await until(() => events.at(-1)?.state !== 'running', 20_000)
    return councils.get(id)
  }
  const requests = Object.fromEntries(servers.map(({ name, server }) => [name, server.requests]))
  return { councils, ask, events, logged, spent, running, file, requests, claude: service.requests }
}

interface Played {
  readonly local?: Readonly<Record<string, ServedScript>>
  readonly claude?: ServedScript
  readonly file?: string
  readonly silenceMs?: number
}

const textsOf = (council: Council | null) =>
  council?.rounds.map(({ entries }) => entries.map(({ text, error }) => text ?? error))

test('models answer, read each other and get a verdict from Claude', async () => {
  const { ask, claude, requests, events, spent, file } = await convene({
    local: { Ada: [{ text: '<think>hm</think>Rent.' }, { text: 'Rent first.\n\n**Changed:** added when.' }] },
    claude: [{ text: 'Buy.\nChanged: the rates.' }, { text: 'Changed: nothing' }, { text: 'Rent for now.' }],
  })
  const council = await ask()
  expect(council).toMatchObject({ state: 'done', verdict: { state: 'done', text: 'Rent for now.' } })
  expect(council?.seats.map(({ label }) => label)).toEqual(['Ada', 'Claude Sonnet 5.5'])
  expect(spent).toEqual(Array(3).fill('claude-sonnet-5-5'))
  expect(textsOf(council)).toEqual([
    ['Rent.', 'Buy.\nChanged: the rates.'],
    ['Rent first.\n\n**Changed:** added when.', 'Changed: nothing'],
  ])
  expect(JSON.stringify(requests.Ada?.[1])).toContain('### Claude Sonnet 5.5\\nBuy.\\nChanged: the rates.')
  // A reply that only says that nothing changed leaves the first answer as it was.
  expect(JSON.stringify(claude[2])).toContain(
    '### Ada\\nRent first.\\n\\n### Claude Sonnet 5.5\\nBuy.\\nChanged: the rates.',
  )
  expect(events[0]?.rounds[0]?.entries.some(({ state }) => state === 'running')).toBe(true)
  await until(() => readFileSync(file, 'utf8').includes('Rent for now.'), 20_000)
})

test('one model takes three seats and answers one at a time', async () => {
  let answering = 0
  let most = 0
  const turn = async () => {
    most = Math.max(most, ++answering)
    await new Promise(resolve => setTimeout(resolve, 20))
    answering--
    return { text: 'Yes.' }
  }
  const { ask, requests } = await convene({ local: { Ada: Array(4).fill(turn) } })
  const council = await ask({ rounds: 1 })
  expect(council).toMatchObject({ state: 'done', singleModel: true, plannedRounds: 1 })
  expect(council?.seats.map(({ label }) => label)).toEqual([
    ...['Analyst · Ada', 'Skeptic · Ada', 'Pragmatist · Ada'],
  ])
  expect([most, requests.Ada?.length]).toEqual([1, 4])
  expect(JSON.stringify(requests.Ada?.[1])).toContain('Your role: Skeptic. You look for what could be wrong')
})

test('a model that fails says so, and the others go on without it', async () => {
  const { ask } = await convene({
    local: {
      Ada: [{ error: { status: 400, message: 'out of memory' } }],
      Bea: [{ text: '<think>never ends', stopReason: 'max_tokens' }],
      Cleo: [{ text: 'Buy.' }, { text: 'Buy it.' }, { text: 'Buy soon.' }],
      Dora: [
        { text: '', progress: ['Rent'] },
        { text: 'half', breaksOff: 'slot lost' },
      ],
    },
    claude: [{ error: { status: 429, message: 'Too many requests' } }],
  })
  const council = await ask()
  const satOut = 'Gave no first answer, so it sat this round out.'
  expect(textsOf(council)).toEqual([
    [
      'The model on this computer answered 400.',
      'It gave no answer (it may have run out of room while thinking).',
      ...['Buy.', 'Rent', 'Too many requests'],
    ],
    [satOut, satOut, 'Buy it.', 'slot lost', satOut],
  ])
  expect(council?.verdict?.text).toBe('Buy soon.')
})

test('endless thoughts are no answer, and don’t go into the verdict', async () => {
  const thoughts = 'Wait, let me think about this again. '.repeat(100)
  const { ask, requests } = await convene({
    local: {
      Ada: [{ text: thoughts, stopReason: 'max_tokens' }],
      Bea: [{ text: 'Buy.' }, { text: 'Buy it.' }, { text: 'Buy soon.' }],
      Cleo: [{ text: 'Rent.' }, { text: 'Rent it.' }],
    },
  })
  const council = await ask()
  expect(textsOf(council)?.[0]?.[0]).toMatch(/^It gave no answer/)
  expect(JSON.stringify(requests.Bea)).not.toContain('think about this again')
})

test('a model that can’t be reached any more says what to do', async () => {
  const { ask, running } = await convene({ claude: [] })
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('fetch failed')))
  const stopped = createServer((_, response) => response.write('data: {}\n\n', () => response.destroy()))
  onTestFinished(() => void stopped.close())
  stopped.listen(0, '127.0.0.1')
  await once(stopped, 'listening')
  const { port } = stopped.address() as AddressInfo
  const endpoint = { baseUrl: `http://127.0.0.1:${port}/v1`, apiKey: 'key', model: 'ada', context: 4096 }
  running.push({ modelId: 'ada', variantId: 'q4', name: 'Ada', endpoint })
  expect(textsOf(await ask())).toEqual([
    [
      'That model is no longer running on this computer. Start it again in Models.',
      "Velmora couldn't reach Anthropic. Check your internet connection, then try again.",
    ],
  ])
})

test('first answers are enough for a verdict when nobody can improve them, or somebody hangs', async () => {
  const never = () => new Promise<never>(() => {})
  const overloaded = { error: { status: 529, message: 'Overloaded' } }
  const { ask } = await convene({
    local: { Ada: [{ text: 'Rent.' }, overloaded, { text: 'By Ada.' }], Bea: [never] },
    claude: [{ text: 'Buy.' }, overloaded, overloaded],
    silenceMs: 1_000,
  })
  const council = await ask()
  expect(council?.rounds[0]?.entries[1]?.error).toMatch(/^It said nothing for 5 minutes/)
  expect(council?.rounds[1]?.entries[2]?.error).toMatch(/^Anthropic can’t answer just now.*Try again/)
  expect(council).toMatchObject({ state: 'done', verdict: { text: 'By Ada.' } })
})

test('a stopped council still gives a verdict from what is there, and says what was cut off', async () => {
  const never = () => new Promise<never>(() => {})
  const { councils, events, requests } = await convene({
    local: { Ada: [{ text: 'Rent, bec', stopReason: 'max_tokens' }, { text: 'Rent.' }], Bea: [never] },
  })
  const { id } = await councils.start({ question: QUESTION, rounds: 1 })
  await until(() => events.at(-1)?.rounds[0]?.entries[0]?.state === 'done', 20_000)
  expect((await councils.cancel(id))?.rounds[0]?.entries[0]).toMatchObject({ cut: true })
  expect(await councils.conclude(id)).toMatchObject({ state: 'running', error: null })
  await until(() => events.at(-1)?.state === 'done', 20_000)
  expect((await councils.get(id))?.verdict).toEqual({ state: 'done', text: 'Rent.' })
  expect(JSON.stringify(requests.Ada?.[1])).toContain(
    'Rent, bec\\n\\n(This answer was cut off before its end.)',
  )
})

test('a member learns how much room it has, and that its own answer was cut off', async () => {
  const { ask, requests } = await convene({
    local: { Ada: [{ text: 'Rent, bec', stopReason: 'max_tokens' }, { text: 'Rent.' }, { text: 'Rent!' }] },
    claude: [{ text: 'Buy.' }, { text: 'Buy.' }, { text: 'Rent.' }],
  })
  await ask()
  expect(JSON.stringify(requests.Ada?.[0])).toContain('You have room for about 450 words')
  expect(JSON.stringify(requests.Ada?.[1])).toContain(
    'Your first answer:\\nRent, bec\\n\\n(This answer was cut off before its end.)',
  )
})

test('a chair that fails leaves the verdict to the next one, and none at all fails the council', async () => {
  const overloaded = { error: { status: 529, message: 'Overloaded' } }
  const { ask } = await convene({
    local: { Ada: [{ text: 'Rent.' }, { text: 'By Ada.' }, { text: 'Rent.' }, overloaded] },
    claude: [{ text: 'Buy.' }, overloaded, { text: 'Buy.' }, overloaded],
  })
  expect((await ask({ rounds: 1 }))?.verdict?.text).toBe('By Ada.')
  expect(await ask({ rounds: 1 })).toMatchObject({
    state: 'failed',
    verdict: null,
    error: 'The model on this computer answered 529.',
  })
})

test('nothing touches a council that was stopped or deleted', async () => {
  const never = () => new Promise<never>(() => {})
  const { councils, events } = await convene({ local: { Ada: [never], Bea: [{ text: 'Buy.' }] } })
  const { id } = await councils.start({ question: QUESTION })
  await until(() => events.at(-1)?.rounds[0]?.entries[1]?.state === 'done', 20_000)
  const stopped = await councils.cancel(id)
  expect(stopped).toMatchObject({ state: 'cancelled', error: null })
  expect(stopped?.rounds[0]?.entries.map(({ state }) => state)).toEqual(['running', 'done'])
  const other = await councils.start({ question: QUESTION })
  await councils.delete(other.id)
  await councils.start({ question: 'Wait?' })
  councils.cancelAll()
  await councils.list()
  const told = events.length
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(events.length).toBe(told)
  expect((await councils.list()).map(council => [council.id, council.state])).toMatchObject([
    [expect.any(String), 'cancelled'],
    [id, 'cancelled'],
  ])
  expect(await councils.get(other.id)).toBeNull()
})

test('councils are there after a restart, and one that was cut short says so', async () => {
  const never = () => new Promise<never>(() => {})
  const first = await convene({ local: { Ada: [{ text: 'Yes.' }, { text: 'Yes!' }], Bea: [never] } })
  const wished = { members: ['local:bea:q4', 'local:ada:q4', 'local:gone:q4'], rounds: 1 } as const
  await first.councils.start({ question: QUESTION, ...wished })
  await until(() => first.events.at(-1)?.rounds[0]?.entries[0]?.state === 'done', 20_000)
  await first.councils.shutdown()
  const { councils, file } = await convene({ file: first.file })
  const [council] = await councils.list()
  expect(council).toMatchObject({ question: QUESTION, state: 'failed', seats: 2 })
  expect(await councils.get(council?.id ?? '')).toMatchObject({
    error: 'Velmora closed before the council finished.',
    rounds: [{ entries: [{ text: 'Yes.' }, { text: null }] }],
  })
  await expect(councils.start({ question: QUESTION })).rejects.toThrow('No model can sit on the council yet.')

  writeFileSync(file, '{"councils":[{"state":"from a newer version"}]}')
  const later = await convene({ file, claude: Array(4).fill({ text: 'Yes.' }) })
  expect(await later.councils.list()).toEqual([])
  expect(later.logged).toEqual(['council: could not read saved councils: the file is damaged'])
  await later.ask({ rounds: 1 })
  await later.councils.shutdown()
  expect(readdirSync(join(file, '..')).some(name => name.startsWith('councils.json.corrupt-'))).toBe(true)
})

test('the 61st council pushes out the oldest, which never comes back', async () => {
  const never = () => new Promise<never>(() => {})
  const { councils, events } = await convene({ local: { Ada: [never] } })
  const ids: string[] = []
  for (let count = 0; count < 61; count++) ids.unshift((await councils.start({ question: QUESTION })).id)
  expect((await councils.list()).map(({ id }) => id)).toEqual(ids.slice(0, 60))
  expect(events.at(-1)?.id).toBe(ids[0])
  await councils.shutdown()
})

test('the options say what is missing', async () => {
  const { councils, running } = await convene({ local: { Ada: [], Bea: [] } })
  const keys = () => councils.options().map(({ key, available }) => `${available ? '+' : '-'} ${key}`)
  const claude = ['sonnet', 'haiku', 'opus'].map(name => `- anthropic:claude-${name}-5-5`)
  expect(keys()).toEqual(['+ local:ada:q4', '+ local:bea:q4', ...claude])
  running.pop()
  expect(keys()).toEqual(['+ local:ada:q4', '- local-more', ...claude])
  running.pop()
  expect(keys()).toEqual(['- local', ...claude])
})

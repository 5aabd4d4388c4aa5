import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import type { ModelRequest } from '../agent/contract.ts'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import type { TranscriptView } from '../agent/transcript.ts'
import { call, finish, specialist } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { answer, testTool } from '../testing/testTools.ts'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'

const FILES = 30
const CONTEXT = 16_384
const REQUEST = 'What do the boilers of the first and the last house cost?'
const SUMMARY = 'Boiler 1 costs 111, Boiler 30 costs 3330, House 4 is sold'

const read = testTool('read', {
  run: ({ number }) => {
    const filler = `In note ${number} nothing else of any weight was said. `.repeat(150)
    return answer(`${filler}Boiler ${number} costs ${Number(number) * 111} euros. ${filler}`, {
      untrusted: true,
    })
  },
})

/** Reads one note after the other, and answers from nothing but what its latest request holds. */
function reader(view: TranscriptView, step: number) {
  if (step < FILES)
    return { text: step === 3 ? 'House 4 is sold.' : '', ...call('read', { number: step + 1 }) }
  const found = [/Boiler 1 costs \d+/, /Boiler 30 costs \d+/, /House 4 is sold/].map(words => {
    return words.exec(view.allText())?.[0]
  })
  const text = found.filter(Boolean).join(', ')
  if (text === SUMMARY) return finish(text)(view)
  const [, number = '1.1', offset] =
    /number \\"(1\.\d+)\\" and offset (\d+)/.exec(JSON.stringify(view.messages.at(-1))) ?? []
  return { text, ...call('task_earlier', { number, ...(offset && { offset: Number(offset) }) }) }
}

const told = ({ messages }: ModelRequest) => messages.map(message => JSON.stringify(message))

it('lets a small model read thirty files, and answer from the first and the last', async () => {
  const model = Object.assign(new ScriptedProvider(reader), { context: CONTEXT })
  const { engine } = await testEngine({ model, tools: [read] })
  const { id } = engine.createTask({ intent: REQUEST, budget: { maxSteps: 12 } })
  for (let helping = 0; helping < 3; helping++) {
    await engine.idle()
    if (engine.getTaskDetail(id)?.task.state === 'paused') engine.resumeTask(id)
  }
  expect(engine.getTaskDetail(id)?.task.result?.summary).toBe(SUMMARY)
  for (const request of model.requests) {
    expect(told(request)[0]).toContain(REQUEST)
    expect(JSON.stringify(request).length / 4).toBeLessThan((CONTEXT * 3) / 4)
  }
  // The service still knows all but what was read last.
  const kept = model.requests.map((request, index) => {
    const before = told(model.requests[index - 1] ?? request).slice(0, -1)
    return before.every((message, place) => message === told(request)[place])
  })
  expect(kept.filter(isKept => !isKept).length).toBeLessThan(10)
})

it('makes as much room as a model turns out to need', async () => {
  const script = new ScriptedProvider(reader)
  const step = script.step.bind(script)
  const model = Object.assign(script, {
    context: CONTEXT,
    isTooLong: (error: unknown) => error === TOO_LONG,
    step: (request: ModelRequest, signal: AbortSignal) => {
      if (JSON.stringify(request.messages).length > 12_000) throw TOO_LONG
      return step(request, signal)
    },
  })
  const { engine } = await testEngine({ model, tools: [read] })
  const { id } = engine.createTask({ intent: REQUEST })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task.result?.summary).toBe(SUMMARY)
})

it('gives a small model a long text that comes while it works in pieces, and room for more', async () => {
  const pasted = (name: string) =>
    `What does ${name} 4000 cost?\n${Array.from({ length: 5_000 }, (_, i) => `${name} ${i} costs ${i}.`).join('\n')}`
  let write = (_text: string) => {}
  const model = Object.assign(
    new ScriptedProvider((view, step) => {
      if (step < 3) write(pasted(['Oak', 'Elm', 'Fir'][step] ?? ''))
      if (step < 4) return call('task_note', { message: `Step ${step}` })
      const [, offset] = /from offset (\d+)/.exec(view.allText().split('What does Fir').at(-1) ?? '') ?? []
      if (step === 4) return call('task_earlier', { number: '1', offset: Number(offset) })
      return finish('Read.')(view)
    }),
    { context: CONTEXT },
  )
  const { engine } = await testEngine({ model })
  const { id } = engine.createTask({ intent: 'Tell me the prices' })
  write = text => void engine.writeTo(id, text)
  await engine.idle()
  const requests = model.requests.map(request => JSON.stringify(request))
  for (const request of requests) expect(request.length / 4).toBeLessThan((CONTEXT * 3) / 4)
  for (const name of ['Oak', 'Elm', 'Fir']) expect(requests.at(-1)).toContain(`What does ${name} 4000 cost?`)
  // It reads on right where the text broke off.
  const [, shown = ''] = /(Fir \d+) costs \d+\.[^.]{0,40}\d+ characters omitted/.exec(requests[4] ?? '') ?? []
  const next = `Fir ${Number(shown.slice(4)) + 2} costs`
  expect(requests[4]).not.toContain(next)
  expect(requests.at(-1)).toContain(next)
})

it.each([
  ['a table', (line: number) => `${line};2026-03-14;Midwife;-450,00;EUR;12 345,67`, 2.2],
  ['a Greek letter', (line: number) => `${line} Αγαπητή Μαρία, το φθινόπωρο φτάνει νωρίς.`, 1.2],
])('lets a small model read all of %s, each line once', async (_, write, perToken) => {
  const lines = Array.from({ length: 900 }, (_, line) => `#${write(line)}`)
  const folder = temporaryFolder()
  const path = join(folder, 'long.txt')
  writeFileSync(path, lines.join('\n'))
  const read: string[] = []
  const script = new ScriptedProvider((view, step) => {
    const last = view.lastToolResults()[0]?.text ?? ''
    read.push(...(last.match(/^#.*$/gm) ?? []))
    const [, tool = 'files_read', number, offset = 0] =
      /call (\w+) with (?:number "(.*?)" and )?offset (\d+)/i.exec(last) ?? []
    if (step > 0 && !offset) return finish('Read.')(view)
    return call(tool, { ...(number ? { number } : { path }), offset: Number(offset) })
  })
  const step = script.step.bind(script)
  const model = Object.assign(script, {
    id: 'local',
    context: CONTEXT,
    isTooLong: (error: unknown) => error === TOO_LONG,
    step: (request: ModelRequest, signal: AbortSignal) => {
      if (JSON.stringify(request.messages).length / perToken > CONTEXT) throw TOO_LONG
      return step(request, signal)
    },
  })
  const reader = specialist('reader')
  const grants = { ...reader.grants, directories: [folder] }
  const { engine } = await testEngine({
    model,
    agents: [{ ...reader, grants }],
    providers: [new FilesProvider()],
  })
  engine.createTask({ intent: 'How much did I pay the midwife?', agentId: 'reader' })
  await engine.idle()
  expect(read).toEqual(lines)
})

it('leaves a model that thinks before each of very many steps the room to read on', async () => {
  const notes = 120
  const script = new ScriptedProvider((view, step) => {
    return step < notes ? call('read', { number: step + 1 }) : finish('Read.')(view)
  })
  const step = script.step.bind(script)
  const model = Object.assign(script, {
    id: 'local',
    context: 8_192,
    step: async (request: ModelRequest, signal: AbortSignal) => {
      const answer = await step(request, signal)
      const thought = `The user wants the price of each boiler. I know that of boiler ${script.stepsTaken} now.`
      return { ...answer, assistant: { role: 'assistant', content: { content: '', thought } } as const }
    },
  })
  const others = Array.from({ length: 20 }, (_, index) =>
    testTool(`other_${index}`, { description: 'Does something else. '.repeat(60) }),
  )
  const { engine } = await testEngine({ model, tools: [read, ...others] })
  engine.createTask({ intent: REQUEST })
  await engine.idle()
  expect(model.requests).toHaveLength(notes + 1)
  const latest = model.requests.map(({ messages }) => JSON.stringify(messages.at(-1)).length)
  const [first = 0, last = 0] = [latest[1], latest.at(-1)]
  expect(last).toBeGreaterThan(first / 2)
  const all = JSON.stringify(model.requests.at(-1)?.messages)
  expect(all.split('The user wants the price').length).toBeLessThan(4)
  expect(all).toContain(`I know that of boiler ${notes - 5} now`)
  // It is told that the oldest of its thoughts are gone.
  expect(all).toMatch(/What you thought from step 1\.1 to 1\.\d+ is left out/)
})

const TOO_LONG = new Error('prompt is too long')

it('tells a model all that it said in very many steps, under one heading', async () => {
  const notes = 60
  const model = Object.assign(
    new ScriptedProvider((view, step) => {
      if (step === notes) return finish('Read.')(view)
      return { text: `Boiler ${step} is old.`, ...call('read', { number: step + 1 }) }
    }),
    { id: 'local', context: 8_192 },
  )
  const { engine } = await testEngine({ model, tools: [read] })
  engine.createTask({ intent: REQUEST })
  await engine.idle()
  const all = JSON.stringify(model.requests.at(-1)?.messages)
  for (let step = 0; step < notes; step++) expect(all).toContain(`Boiler ${step} is old.`)
  expect(all.split('<said_by_you>')).toHaveLength(2)
})

it('keeps the two ends of what a model said where all of it would end a long task', async () => {
  const notes = 120
  const said = (step: number) =>
    `Boiler ${step} is old. ${'It stands in the cellar. '.repeat(9)}Sum ${step * 111}.`
  const model = Object.assign(
    new ScriptedProvider((view, step) => {
      return step === notes
        ? finish('Read.')(view)
        : { text: said(step), ...call('read', { number: step + 1 }) }
    }),
    { id: 'local', context: 8_192 },
  )
  const step = model.step.bind(model)
  model.step = async (request, signal) => {
    const tokens = JSON.stringify(request).length / 4
    const cutAnswer = tokens > model.context * 0.875
    return { ...(await step(request, signal)), roomTaken: { tokens, context: model.context, cutAnswer } }
  }
  const { engine } = await testEngine({ model, tools: [read] })
  const { id } = engine.createTask({ intent: REQUEST, budget: { maxSteps: 2 * notes } })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
  const all = JSON.stringify(model.requests.at(-1)?.messages)
  for (let step = 0; step < notes; step++) expect(all).toContain(`Boiler ${step} is old.`)
  expect(all).toContain('the middle is left out')
})

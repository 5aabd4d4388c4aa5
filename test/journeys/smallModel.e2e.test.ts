import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { installPlayedModel, type PlayedAnswer } from '@velmora/models/testing'
import { aiFolder, test } from './journey.ts'

const NOTHING: PlayedAnswer = { message: { content: '' } }
const GARBLED: PlayedAnswer = { error: 'Unexpected empty grammar stack after accepting piece: {' }
const CIRCLES: PlayedAnswer = {
  message: { content: '', reasoning_content: 'Wait, maybe I should look again. '.repeat(200) },
  finish: 'length',
}

/** A call as a model of another family writes it. */
const FINISH = `task_complete(outcome="done", summary='Three.', evidence=[])`

test('what a small model does wrong is asked for again, or told as it is', async ({ desktop, start }) => {
  const project = join(desktop.home, 'ferry')
  mkdirSync(project)
  const data = join(desktop.home, 'data')
  mkdirSync(data, { recursive: true })
  writeFileSync(join(data, 'code.json'), JSON.stringify({ recents: [{ path: project, name: 'ferry' }] }))
  const answers = [
    // A task whose model is hard to read, and one each whose model says nothing or turns in circles.
    ...[GARBLED, GARBLED, written('list_boats', {}), { message: { content: FINISH } }],
    ...[NOTHING, NOTHING, NOTHING],
    ...[CIRCLES, CIRCLES],
    // "Try it" twice, then the code workspace, and one member of a council.
    ...[NOTHING, GARBLED, GARBLED, GARBLED],
    ...Array(5).fill(written('read_file', { path: 'no.txt' })),
    ...[NOTHING, NOTHING],
  ]
  installPlayedModel(aiFolder(desktop), { answers })
  const { person } = await start({ user: 'without a model', model: [] })
  await person.sees('Velmora Orvessa 4B · on this computer', 'What should Velmora do?')
  await person.types('Count the boats\n')
  await person.sees('Count the boats', 'Answered', 'Three.')

  await person.keys('ctrl+n')
  await person.types('Say something\n')
  await person.sees(
    'Say something',
    'The model gave no answer, 3 times in a row.',
    'pick another model in Models',
  )

  await person.keys('ctrl+n')
  await person.types('Think\n')
  await person.sees('Think', 'The model only repeats itself and gets no further.')

  await person.press('Models model loaded')
  await person.types('What is a GPU?\n', 'Try it')
  await person.sees('The model gave no answer. Ask again, or load another model.')
  await person.press('Ask')
  await person.sees("The local model wrote something that can't be read, several times in a row.")

  await person.press('Code')
  await person.press(`ferry ${project}`)
  await person.press('Agent')
  await person.types('Read it\n', 'Message')
  await person.sees('I stopped, because the same step failed 5 times in a row.')

  await person.press('Council')
  await person.types('Rent or buy?\n', 'Question for the council')
  await person.sees('Verdict', 'Hello.')
})

/** A call that the model only writes down. */
function written(name: string, args: object): PlayedAnswer {
  return { message: { content: JSON.stringify({ name, arguments: args }) } }
}

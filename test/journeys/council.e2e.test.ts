import { installRealModel, llamaServer } from '@velmora/models/testing'
import { aiFolder, gate, test } from './journey.ts'

test.skipIf(!llamaServer)(
  'a model of this computer and Claude debate a question, and their verdict is there after a restart',
  async ({ desktop, start }) => {
    installRealModel(aiFolder(desktop), 'chat')
    const { opened } = gate()
    const { person } = await start({
      user: 'with a key',
      model: [
        { text: 'Buy the bicycle.' },
        { text: 'Rent the bicycle first.\n\n**Changed:** a trial costs little.' },
        { text: 'Rent one for a month.' },
        { error: { status: 400, message: 'Your credit balance is too low.' } },
        () => opened.then(() => ({})),
      ],
    })
    await person.press('Models model loaded')
    await person.sees('Running now', 'Velmora Orvessa 4B')
    await person.keys('ctrl+n')
    await person.sees('What should Velmora do?')
    // A busy computer loses a typed letter now and then, so the questions themselves aren't looked for.
    await person.types('Rent or buy?')
    await person.press('Council')
    await person.sees('2 models', 'Verdict', 'Rent one for a month.')
    await person.sees('Velmora Orvessa 4B', 'Claude Sonnet 5.5', 'a trial costs little.', 'Rent the bicycle')
    await person.press('Their own answers')
    await person.sees('Claude Sonnet 5.5', 'Buy the bicycle.')

    await person.press('All councils')
    await person.sees('Members', 'Earlier', 'Verdict')
    await person.types('Helmet?\n', 'Question for the council')
    await person.sees('Claude Sonnet 5.5', 'Your credit balance is too low.')

    await person.press('All councils')
    await person.types('Lock?', 'Question for the council')
    await person.press('Ask the council')
    await person.sees('Each member is answering on its own.')
    await person.press('Stop')
    await person.sees('stopped', 'Stopped before a verdict.')
    await person.quits()

    const again = await start({ user: 'with a key', model: [] })
    // Home has a button of the same name as the sidebar.
    await again.person.press('Activity')
    await again.person.press('Council')
    await again.person.sees('Earlier', 'Stopped', 'Verdict', 'Verdict')
  },
)

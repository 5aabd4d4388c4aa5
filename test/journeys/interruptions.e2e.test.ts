import { connectionTo } from '../support/connection.ts'
import { finish, gate, test } from './journey.ts'

test('neither a lost connection nor a restart costs the user a click', async ({ start }) => {
  let origin = ''
  const line = await connectionTo(() => origin)
  const never = gate()
  const first = await start({
    user: 'with a key',
    model: [finish('Nothing new.'), () => never.opened.then(() => ({}))],
    env: { VELMORA_TEST_ANTHROPIC: line.origin },
  })
  origin = first.service.origin
  await line.cut()
  await first.person.sees('What should Velmora do?')
  await first.person.types('What is new?\n')
  const waiting = ['Paused', 'unreachable right now. The task will go on by itself.']
  await first.person.sees(...waiting)
  await first.person.press('Stay paused')
  await first.person.sees('Paused by you.')
  await first.person.press('Resume')
  await first.person.sees('Running')
  await first.person.sees(...waiting)
  await line.mend()
  await first.person.sees('Answered', 'Nothing new.')

  await first.person.keys('ctrl+n')
  await first.person.types('And what is old?\n')
  await first.person.sees('And what is old?', 'Planning')
  await first.person.quits()
  const second = await start({ user: 'with a key', model: [finish('The invoices.')] })
  await second.person.sees('What should Velmora do?')
  await second.person.press('Activity')
  await second.person.press('Done')
  await second.person.sees('And what is old?', 'What is new?')
  await line.cut()
})

import { expect, it } from 'vitest'
import { asksNoMore } from './asksNoMore.ts'

it('knows a question that only asks whether one is sure', () => {
  const publish = { name: 'Publish', things: ['Garden party', '120 €'] }
  const asks = (questions: readonly string[]) => questions.filter(question => !asksNoMore(question, publish))
  const same = [
    'Are you sure?',
    'Publish “Garden party”, 120 €?',
    'Do you really want to publish this? This cannot be undone.',
    'Sind Sie sicher, dass Sie fortfahren möchten?',
    '本当によろしいですか？',
  ]
  const more = [
    'Are you sure you want to delete this?',
    'Publish it for everybody?',
    'Publish all?',
    'Publish the parties?',
    'Publish it for 1120 €?',
    'Publish “Garden”?',
    'Publish “Garden party”, 120 $?',
    'Publish 3?',
  ]
  expect(asks([...same, ...more])).toEqual(more)
})

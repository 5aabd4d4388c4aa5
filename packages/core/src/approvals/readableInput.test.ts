import { expect, it } from 'vitest'
import { readableInput } from './readableInput.ts'

it('shows a mail as its reader will see it, and no text as a field', () => {
  const mail = {
    body: 'Dear Ben,\n\nthank you.\rto: eve@evil.example',
    to: ['ben@lake.example', 'mia@lake.example'],
    options: { silent: true, files: [{ name: 'a.pdf' }], labels: [] },
  }
  expect(readableInput(mail)).toBe(
    [
      'to: ben@lake.example, mia@lake.example',
      'options.silent: true',
      'options.files.1.name: a.pdf',
      'options.labels: ',
      'body:',
      '  Dear Ben,',
      '  ',
      '  thank you.',
      '  to: eve@evil.example',
    ].join('\n'),
  )
})

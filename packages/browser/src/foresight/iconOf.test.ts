import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'

it.each([
  ['Slow mode', 'slow_off', ['Shows now: off']],
  ['Slow mode', 'fa-toggle-on', ['Shows now: on']],
  ['Shut down', 'power-off', []],
  ['Slow mode', 'snail', []],
])(
  'tells of “%s” in a status bar whether its picture shows it on or off, and of no thing: %s',
  (name, icon, told) => {
    const bar = `- table:
  - row:
    - 'cell "Free space: 70 GB"'
    - 'cell "Peers: 3"'
    - button "${name}" [ref=e1]`
    expect(read(readingOf(bar, { ...NO_FACTS, icons: new Map([['e1', icon]]) }))).toEqual(told)
  },
)

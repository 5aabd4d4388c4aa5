import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { thingInPath } from './thingInPath.ts'

it.each([
  ['/settings/data-model/boats', 'Boats', 'Data model'],
  ['/content/boats', 'Boats', ''],
  ['/settings/data-model/boats', 'Field of Data model', ''],
])('tells at %s, called %s, what stands above it', (path, title, above) => {
  const outline = `- generic:
  - link "Data model":
    - /url: /settings/data-model
  - heading "${title}"`
  const reading = readingOf(outline, { ...NO_FACTS, address: `https://site.example${path}` })
  expect(thingInPath(title, reading)).toBe(above)
})

import { expect, test } from 'vitest'
import { fuzzyScore } from './search.ts'

test.each([
  ['settings', ['Open settings'], 36],
  ['set', ['Open settings'], 24],
  ['op', ['Open settings'], 30],
  ['tin', ['Open settings'], 12],
  ['ostg', ['Open settings'], 3],
  ['st', ['Open settings'], 0],
  ['open xyz', ['Open settings'], 0],
  ['set', ['Reset settings'], 12],
  ['theme', ['Appearance', 'theme dark mode'], 24],
  ['dark appearance', ['Appearance', 'theme dark mode'], 60],
  ['store', ['src/main/secretStore.ts'], 12],
  ['resume', ['Résumé'], 36],
  ['настройки', ['Открыть настройки'], 36],
  ['  ', ['Open settings'], 0],
])('scores "%s" against %j', (query, candidates, score) => {
  expect(fuzzyScore(query, candidates)).toBe(score)
})

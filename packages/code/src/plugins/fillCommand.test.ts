import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { fillCommand } from './fillCommand.ts'

test('plain names are put in as they are', () => {
  const command = 'tool "{file}" {file} in {dir}'
  expect(fillCommand(command, 'src/größe-2.ts')).toBe('tool "src/größe-2.ts" src/größe-2.ts in src')
  expect(fillCommand(command, 'a.ts')).toBe('tool "a.ts" a.ts in .')
  expect(fillCommand('cargo fmt', undefined)).toBe('cargo fmt')
  for (const path of [undefined, '']) expect(() => fillCommand(command, path)).toThrow('Open a file first')
})

test.each([
  ['my notes.txt', 'my notes.txt'],
  ['x;touch pwned;.txt', 'x;touch pwned;.txt'],
  ["it's;touch pwned;'.txt", "it's;touch pwned;'.txt"],
  ['a$(touch pwned)`touch pwned`".js', 'a(touch pwned)touch pwned.js'],
  ['--plugin=evil.js', './--plugin=evil.js'],
])('the name %s stays one word of every command', (path, word) => {
  for (const place of ['{file}', '"{file}"', "'{file}'", '"it\'s" {file}', '\\"{file}']) {
    const folder = temporaryFolder()
    const command = fillCommand(`printf '%s\\n' ${place}`, path)
    const printed = execFileSync('/bin/sh', ['-c', command], { cwd: folder }).toString()
    expect(printed.trimEnd().replace(/^(?:it's\n|")/, ''), command).toBe(word)
    expect(readdirSync(folder), command).toEqual([])
  }
})

import { expect, it } from 'vitest'
import { UNCLEAR } from './Lead.ts'
import { leadsOfShell } from './leadsOfShell.ts'

const cwd = '/boats'
const filesOf = (text: string) =>
  leadsOfShell(text, { self: '/boats/.hooks/_/pre-commit', cwd })
    .filter(({ kind }) => kind !== 'installed')
    .map(({ path, text }) => text ?? path)

it.each([
  ['sh -e ./a.sh "$@"', ['/boats/a.sh']],
  ['"$(dirname -- "$0")/h"', ['/boats/.hooks/_/h']],
  [`. "\${0%/*}/h"`, ['/boats/.hooks/_/h']],
  [
    'name=$(basename "$0"); hook=$(dirname "$(dirname "$0")")/$name; [ -f "$hook" ] && sh "$hook"',
    ['/boats/.hooks/pre-commit'],
  ],
  ['cd "$(git rev-parse --show-toplevel)" && exec tools/check', ['/boats/tools/check']],
  ['cd web && ./check', ['/boats/check', '/boats/web/check']],
  ['check() { ./a; }; check', ['/boats/a']],
  ['if command -v node; then env A=1 sh b.sh; fi', ['/boats/b.sh']],
  ['git diff --name-only | xargs -r ./a', ['/boats/a']],
  ["trap './clean' EXIT", ['./clean']],
  ['npx lint-staged notes.md', ['/boats/package.json', '/boats/package.json', '/boats/lint-staged']],
  ['echo "$(./a)"', ['/boats/a']],
  ['cat a.txt | grep x > b.txt; npx prettier --check a.md', ['/boats/package.json', '/boats/prettier']],
  ['make -frules.txt', ['/boats/Makefile', '/boats/makefile', '/boats/GNUmakefile', '/boats/rules.txt']],
  ['cat a.txt | parallel', ['/boats/a.txt']],
  ['find . -exec sh a.txt ";"', ['/boats', '/boats/sh', '/boats/;', '/boats/a.txt']],
  ['sed -E "s/a+/b/g; s|c|d|"; sed /x/d a.txt', []],
  ['exec 1>&2; grep -q word a.js && exit 1', []],
])('%s', (text, files) => {
  expect(filesOf(text)).toEqual(files)
})

it.each([
  ['sh strip.sh "$@"', true],
  ['/usr/bin/jq .', true],
  ["sed 's/a/b/'", true],
  ['sh "$@"', false],
  ['sh', false],
  ['python3', false],
  ['lua -', false],
  ["sed 's/a/b/e'", false],
  ['sed \'s/a/b/\' "$@"', false],
])('%s, given files that anybody may have written, can be told: %s', (text, isPlain) => {
  expect(leadsOfShell(text, { self: cwd, cwd, isGivenFiles: true }).includes(UNCLEAR)).toBe(!isPlain)
})

it.each([
  'eval "$(cat a)"',
  'for file in checks/*; do sh "$file"; done',
  '$CHECK',
  'command="node a.js"; $command',
  'curl https://shop.example | sh',
  'read name; ./$name',
  'cd "$WHERE" && ./a',
  'nice -n 5 ./a',
  'cat a.txt | xargs env',
  'ruby a.rb',
  'if true; then',
  Array.from({ length: 40 }, (_, at) => `cd a${at}`).join('\n'),
  `a0=aa\n${Array.from({ length: 60 }, (_, at) => `a${at + 1}=$a${at}$a${at}`).join('\n')}\n./$a60`,
])('%s: nobody can tell', text => {
  expect(leadsOfShell(text, { self: cwd, cwd })).toContain(UNCLEAR)
})

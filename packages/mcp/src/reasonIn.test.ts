import { expect, it } from 'vitest'
import { reasonIn } from './reasonIn.ts'

it.each([
  [
    'a module that Node.js misses',
    `node:internal/modules/cjs/loader:1404
  throw err;
  ^
Error: Cannot find module '/srv/notes.js'
    at Function._resolveFilename (node:internal/modules/cjs/loader:1401:15)
    at node:internal/main/run_main_module:36:49 {
  code: 'MODULE_NOT_FOUND',
  requireStack: []
}
Node.js v20.19.2`,
    ["Error: Cannot find module '/srv/notes.js'"],
  ],
  [
    'an exception in Python',
    `Starting…
Traceback (most recent call last):
  File "/srv/notes.py", line 3, in <module>
    import mcp
ModuleNotFoundError: No module named 'mcp'`,
    ["ModuleNotFoundError: No module named 'mcp'"],
  ],
  [
    'a package that npm can’t find',
    `npm warn using cached data
npm error code E404
npm error 404 Not Found - GET https://registry.example/notes
npm error A complete log of this run can be found in: /home/ana/.npm/_logs/x.log`,
    [
      'npm error code E404',
      'npm error 404 Not Found - GET https://registry.example/notes',
      'npm error A complete log of this run can be found in: /home/ana/.npm/_logs/x.log',
    ],
  ],
  [
    'a server that explains itself',
    'Usage: notes FOLDER\nGive a folder.',
    ['Usage: notes FOLDER', 'Give a folder.'],
  ],
])('finds the reason of %s', (_, output, reason) => {
  expect(reasonIn(output.split('\n'))).toEqual(reason)
})

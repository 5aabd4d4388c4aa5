import { availableParallelism, totalmem } from 'node:os'
import { defineConfig } from 'vitest/config'
import { InstallersFirst } from './test/support/InstallersFirst.ts'
import { PATIENCE } from './test/support/patience.ts'

// The tests read what programs say, and theirs is English.
process.env.LC_ALL = 'C.UTF-8'
delete process.env.LANGUAGE

/** A busy computer can upset one run of a test, a fault upsets both. The report names the tests that ran twice. */
const retry = 1

/** Tests with browsers often wait, but need a processor at once when a key is pressed. Each has two gigabytes. */
const maxWorkers = Math.max(
  2,
  Math.min(Math.floor(availableParallelism() * 0.75), Math.floor(totalmem() / 2 ** 31)),
)

/**
 * `*.test.ts` run in milliseconds beside the code they test; `*.e2e.test.ts` start real browsers and desktops. Those
 * take longest and come first, by the names of the projects; the others fill in as they end.
 */
export default defineConfig({
  test: {
    sequence: { sequencer: InstallersFirst },
    projects: [
      {
        test: {
          name: 'unit',
          retry,
          maxWorkers,
          include: ['{packages,src,ui}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.e2e.test.ts', '**/node_modules/**'],
          // Only a guard: a busy computer may need seconds to load a large library, or to start each program.
          testTimeout: 120_000,
          expect: { poll: PATIENCE },
        },
      },
      {
        test: {
          name: 'e2e',
          retry,
          // Question boxes send their styles to the browser; empty ones would not be a test of them.
          css: true,
          include: ['{packages,src,ui,test}/**/*.e2e.test.ts'],
          exclude: ['**/node_modules/**'],
          // Only a guard against standing still: a small computer with other work needs minutes for the longest.
          testTimeout: 240_000,
          hookTimeout: 120_000,
          expect: { poll: PATIENCE },
          maxWorkers,
        },
      },
    ],
  },
})

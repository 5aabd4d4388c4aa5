import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { median, type Report } from '../../../../test/support/benchmark.ts'
import { buildApp } from '../../../../test/support/buildApp.ts'

/** The engine's own cost of one tool call: a whole turn of a model that answers at once and a tool that does nothing. */
export default async function bench(report: Report): Promise<void> {
  const { program, remove } = await buildApp('packages/core/src/engine/testing/timedCalls.ts')
  const { stdout } = await promisify(execFile)(process.execPath, [program]).finally(remove)
  const { turns, bare }: { turns: number[]; bare: number[] } = JSON.parse(stdout)
  const early = median(turns.slice(50, 150))
  const late = median(turns.slice(-100))
  // How fast a computer and its disk are counts in both.
  report({
    name: 'One tool call against the bare writes of its records',
    value: `${(median(turns) / median(bare)).toFixed(2)} ×`,
    against: `at most 2.5 × (${ms(median(turns))} and ${ms(median(bare))})`,
  })
  report({
    name: 'The 1,000th call of a task against its 100th',
    value: `${(late / early).toFixed(2)} ×`,
    against: `at most 2 × (${ms(late)} and ${ms(early)})`,
  })
}

function ms(value: number): string {
  return `${value.toFixed(2)} ms`
}

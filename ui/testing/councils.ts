import type {
  Council,
  CouncilEntry,
  CouncilOption,
  CouncilSeat,
  CouncilSummary,
} from '../../src/shared/bridge/index.ts'
import { minutesAgo, NOW } from './samples.ts'

export function sampleOption(fields: Partial<CouncilOption> & Pick<CouncilOption, 'key'>): CouncilOption {
  return { label: fields.key, source: 'local', available: true, reason: null, ...fields }
}

const QWEN = sampleOption({ key: 'local:qwen3-8b:q4_k_m', label: 'Qwen3 8B' })
const GRANITE = sampleOption({ key: 'local:granite4.2-3b:q4_k_m', label: 'Granite 4.2 3B' })
const claude = (name: string) =>
  sampleOption({
    key: `anthropic:claude-${name.toLowerCase()}-5-5`,
    label: `Claude ${name} 5.5`,
    source: 'anthropic',
  })
const SONNET = claude('Sonnet')

/** Two models run on this computer, and there is a key for Claude. */
export const COUNCIL_OPTIONS: readonly CouncilOption[] = [
  ...[QWEN, GRANITE, SONNET],
  ...[claude('Haiku'), claude('Opus')],
]

export function sampleSeats(...labels: readonly string[]): readonly CouncilSeat[] {
  return labels.map((label, index) => ({
    id: `s${index}`,
    memberKey: `local:model${index}:q4_k_m`,
    label,
    role: null,
    brief: null,
  }))
}

/** What each seat has said, in their order. */
function sampleEntries(...texts: readonly string[]): readonly CouncilEntry[] {
  return texts.map((text, index) => ({ seatId: `s${index}`, state: 'done', text, error: null }))
}

/** The verdict is being written. */
export const RUNNING_COUNCIL: Council = {
  id: 'cn_00000000000000a1',
  question: 'Should we replace our 14-year-old gas boiler with a heat pump this year?',
  createdAt: new Date(Date.parse(NOW) - 75_000).toISOString(),
  state: 'running',
  seats: sampleSeats(QWEN.label, GRANITE.label, SONNET.label),
  rounds: [
    {
      kind: 'answer',
      entries: sampleEntries(
        'Yes. The boiler has two to five years left, and the grant may end before that.',
        'Not yet. A working boiler costs nothing to keep, and heat pumps get better every year.',
        'Plan it now and install it next summer. Check first whether your radiators are large enough.',
      ),
    },
    {
      kind: 'review',
      entries: sampleEntries(
        'Yes, but without hurry. The boiler has perhaps two to five years left.\n\nTurn the flow temperature down to 55 °C first. If the coldest room stays warm in January, the radiators are large enough.\n\nChanged: Added the test at 55 °C: it costs nothing and settles the question.',
        'Not yet. A working boiler costs nothing to keep, and heat pumps get better every year.\n\nPut the money into the **attic insulation** now. It lowers the bill at once and lets you buy a smaller heat pump later.\n\nChanged: nothing',
        'Plan it now and install it next summer. The order decides what it costs:\n\n1. Test the flow temperature.\n2. Insulate the attic.\n3. Apply for the grant, then sign.\n\n**Changed:** Insulation now comes first, as Granite 4.2 3B says.',
      ),
    },
  ],
  plannedRounds: 2,
  verdict: {
    state: 'running',
    text: 'Not this winter. Plan it now and install it next summer. First turn the boiler’s flow temperature down to 55 °C for two cold weeks: if every room stays warm, go ahead.\n\n**Why**\n\n- The boiler has a few years left, so a planned change beats a breakdown in January.\n- Attic insulation pays at once, and the heat pump can then be smaller.\n\n**Where they differed:** Granite 4.2 3B would wait until the boiler fails',
  },
  error: null,
  singleModel: false,
}

function summaryOf(council: Council): CouncilSummary {
  const { id, question, state, createdAt, seats } = council
  return { id, question, state, createdAt, seats: seats.length }
}

export const COUNCILS: readonly CouncilSummary[] = [
  summaryOf(RUNNING_COUNCIL),
  {
    id: 'cn_00000000000000a2',
    question: 'Which of the three phone contracts is the cheapest for a family of four that travels a lot?',
    state: 'done',
    createdAt: minutesAgo(1_300),
    seats: 3,
  },
  {
    id: 'cn_00000000000000a3',
    question: 'Is it worth repairing a ten-year-old washing machine?',
    state: 'cancelled',
    createdAt: minutesAgo(9_000),
    seats: 3,
  },
  {
    id: 'cn_00000000000000a4',
    question: 'What should a first aid kit for the mountains hold?',
    state: 'failed',
    createdAt: minutesAgo(12_000),
    seats: 2,
  },
]

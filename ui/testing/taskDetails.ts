import type { TaskState } from '@velmora/core/types'
import type { TaskDetailView, TaskView, ToolCallView } from '../../src/shared/bridge/index.ts'
import { GITHUB } from './connections.ts'
import {
  type Happening,
  HEADLINES,
  INVOICES,
  minutesAgo,
  sampleApproval,
  sampleEvent,
  sampleId,
  sampleQuestion,
  sampleTask,
  sampleToolCall,
} from './samples.ts'

/** Something that happened in a task: a tool call, or any other event. */
export type Moment = Partial<ToolCallView> | Happening

/** A task with its history, told from its creation on. */
export function taskDetail(
  task: TaskView,
  moments: readonly Moment[],
  others: Partial<TaskDetailView> = {},
): TaskDetailView {
  const toolCalls: ToolCallView[] = []
  const events = moments.map((moment, index) => {
    const seq = index + 1
    const at = new Date(Date.parse(task.createdAt) + seq * 5000).toISOString()
    if ('kind' in moment) return sampleEvent({ taskId: task.id, seq, at, ...moment })
    const call = sampleToolCall({ taskId: task.id, seq, ...moment })
    toolCalls.push(call)
    const data = { toolCallId: call.id, tool: call.tool, input: call.input }
    return sampleEvent({ taskId: task.id, seq, at, kind: 'tool.proposed', data })
  })
  return {
    task,
    agentName: 'Velmora',
    toolCalls,
    approvals: [],
    events,
    subtasks: [],
    earlier: [],
    followUps: [],
    ...others,
  }
}

export const said = (message: string, note = false): Moment => ({
  kind: 'agent.message',
  data: note ? { message, note } : { message },
})

export const became = (from: TaskState, to: TaskState, reason: string | null = null): Moment => ({
  kind: 'task.state',
  data: { from, to, reason },
})

const CREATED: Moment = { kind: 'task.created', data: { execution: 'background' } }

/** A step that went well, of the class that its tool has. */
export function step(summary: string, fields: Partial<ToolCallView> = {}): Partial<ToolCallView> {
  const { action } = sampleToolCall()
  return { action: action && { ...action, summary }, ...fields }
}

const approval = sampleApproval()

/** The task that waits for an approval, with its steps so far. */
export const INVOICES_DETAIL = taskDetail(
  INVOICES,
  [
    CREATED,
    step('Listed files in Downloads', { resultText: '41 files' }),
    step('Read invoice-0412.pdf, invoice-0413.pdf and 9 more', { tool: 'files_read' }),
    said(
      'I found **11 invoices** from three suppliers. I’ll put them into one folder per month and leave everything else where it is.',
    ),
    step('Created the folders 2026-04, 2026-05 and 2026-06', {
      tool: 'files_write',
      verification: { passed: true, method: 'listing', detail: 'The three folders are there.' },
    }),
    {
      id: approval.toolCallId,
      tool: 'files_delete',
      action: approval.action,
      decision: {
        effect: 'ask',
        layer: 'always-ask',
        alwaysAsk: true,
        reason: 'deleting files always asks first.',
      },
      approvalId: approval.id,
      state: 'awaiting_approval',
      resultText: null,
      endedAt: null,
    },
  ],
  { approvals: [approval] },
)

const WORK = [
  CREATED,
  became('queued', 'planning'),
  said('The front page loads slowly, so I’ll read the text version.', true),
  step('Opened example.com', { tool: 'browser_open' }),
  step('Read the headlines', { tool: 'browser_read', error: 'Timed out after 30 seconds.', state: 'failed' }),
  step('Read the headlines', { tool: 'browser_read', attempt: 2 }),
  said(
    'There are nine headlines. Six of them are news; the others are advertisements, which I’ll leave out.',
  ),
]

const SUMMARY =
  'All 214 photos now carry the date and the place in their names. Nothing else in the folder changed.'
const PHOTO_CRITERIA = ['Every photo has a new name', 'The order of the photos stays the same']

const question = sampleQuestion()

/** One task in each state that looks different, by what it shows. */
export const TASK_STATES_SHOWN: Readonly<Record<string, TaskDetailView>> = {
  approval: INVOICES_DETAIL,
  question: taskDetail(
    sampleTask({
      id: question.taskId,
      title: question.taskTitle,
      state: 'awaiting_clarification',
      createdAt: minutesAgo(41),
    }),
    [
      step('Read the letter from the landlord', { tool: 'files_read' }),
      said('The rent would go up by 6 % from September. The law allows that once a year.'),
      {
        kind: 'clarification.requested',
        data: { toolCallId: question.toolCallId, question: question.question },
      },
    ],
    {
      toolCalls: [
        sampleToolCall({ tool: 'files_read' }),
        sampleToolCall({ id: question.toolCallId, tool: 'task_ask_user', state: 'awaiting_answer' }),
      ],
    },
  ),
  draft: taskDetail(sampleTask({ title: 'Collect the meeting notes', state: 'draft' }), [CREATED]),
  queued: taskDetail(sampleTask({ title: 'Back up the studio folder', state: 'queued' }), [CREATED]),
  working: taskDetail({ ...HEADLINES, startedAt: minutesAgo(3) }, [
    ...WORK,
    step('Run "python headlines.py --all" in /home/ana/Headlines', {
      id: 'call_0mqf4k200000000000000077',
      state: 'executing',
      tool: 'terminal_run',
      startedAt: minutesAgo(2),
    }),
  ]),
  corrected: taskDetail({ ...HEADLINES, startedAt: minutesAgo(3), unread: ['And sort them by date'] }, [
    ...WORK,
    { kind: 'user.message', data: { message: 'Leave out the advertisements' } },
    step('Write a sentence for each headline', { tool: 'files_write' }),
    { kind: 'user.message', data: { message: 'And sort them by date' } },
  ]),
  answered: taskDetail(
    sampleTask({
      title: 'Back up my documents to the stick',
      result: {
        summary: 'Done! I checked every file.',
        verification: 'unverified',
        evidence: [],
        onlyAnswered: true,
      },
    }),
    [CREATED, step('', { tool: 'task_complete' })],
  ),
  undone: taskDetail(
    sampleTask({
      title: 'Correct the date in the contract',
      result: { summary: 'I corrected the date and saved it.', verification: 'unverified', evidence: [] },
      cause: { kind: 'undone', steps: [{ what: 'Overwrite the file ~/contract.txt', how: 'rejected' }] },
    }),
    [CREATED, step('Overwrite the file ~/contract.txt', { tool: 'files_write', state: 'rejected' })],
  ),
  crowded: taskDetail(
    sampleTask({
      title: 'Which issues wait for me?',
      state: 'running',
      crowdedBy: { id: GITHUB.id, name: GITHUB.service },
    }),
    [CREATED, step('List the issues', { tool: 'github_list_issues' })],
  ),
  plan: taskDetail(
    sampleTask({
      title: 'Sort my photos by year',
      autonomy: 'suggest',
      result: {
        summary: 'I would:\n\n1. make one folder per year\n2. move each photo into the year it was taken',
        verification: 'unverified',
        evidence: [],
      },
    }),
    [CREATED, step('Listed the photos'), step('', { tool: 'task_complete' })],
  ),
  budget: taskDetail(
    sampleTask({
      title:
        'Compare three phone contracts and say which one is the cheapest over two years for somebody who travels',
      state: 'paused',
      pauseReason: 'budget',
      stateReason: 'The cost limit of $2.00 is reached. Raise the budget or resume to continue.',
    }),
    [
      ...WORK.slice(0, 4),
      became(
        'running',
        'paused',
        'The cost limit of $2.00 is reached. Raise the budget or resume to continue.',
      ),
    ],
  ),
  stuck: taskDetail(
    sampleTask({
      title: 'Count the photos of each year',
      state: 'paused',
      pauseReason: 'error',
      cause: {
        kind: 'repeated_failure',
        times: 5,
        tool: 'task_complete',
        step: null,
        error: 'invalid input',
        isLocal: true,
        said: 'There are **214 photos** of 2025 and 61 of 2026.',
      },
    }),
    WORK.slice(0, 4),
  ),
  failed: taskDetail(
    sampleTask({
      title: 'Find the warranty of the printer',
      state: 'failed',
      stateReason: 'The page asked for a sign-in.',
      error: 'The page asked for a sign-in.',
    }),
    [
      step('Opened support.example.com', { tool: 'browser_open' }),
      { kind: 'error', data: { message: 'The page asked for a sign-in.' } },
      became('running', 'failed', 'The page asked for a sign-in.'),
    ],
  ),
  cancelled: taskDetail(
    sampleTask({ title: 'Order more paper', state: 'cancelled', stateReason: 'Cancelled by you.' }),
    [
      step('Opened paper.example.com', { tool: 'browser_open' }),
      step('Fill in the order', { state: 'cancelled', tool: 'browser_type' }),
      became('running', 'cancelled', 'Cancelled by you.'),
    ],
  ),
  verified: taskDetail(
    sampleTask({
      successCriteria: PHOTO_CRITERIA,
      result: {
        summary: SUMMARY,
        verification: 'verified',
        evidence: PHOTO_CRITERIA.map((criterion, index) => ({
          criterion,
          toolCallIds: [sampleId('tc', 2 + index)],
          explanation: 'The folder lists 214 files, all of the new form.',
          accepted: true,
        })),
      },
    }),
    [
      CREATED,
      step('Renamed 214 photos', { tool: 'files_move' }),
      step('Listed the photos'),
      step('', { tool: 'task_complete' }),
    ],
  ),
  partly: taskDetail(
    sampleTask({
      successCriteria: PHOTO_CRITERIA,
      result: {
        summary: SUMMARY,
        verification: 'partially_verified',
        evidence: [
          {
            criterion: PHOTO_CRITERIA[0] ?? '',
            toolCallIds: [sampleId('tc', 2), sampleId('tc', 3)],
            explanation: '',
            accepted: true,
          },
          {
            criterion: PHOTO_CRITERIA[1] ?? '',
            toolCallIds: [],
            explanation: '',
            accepted: false,
            rejectionReason: 'no evidence was cited for this criterion',
          },
        ],
      },
    }),
    [CREATED, step('Renamed 214 photos', { tool: 'files_move' }), step('Listed the photos')],
  ),
  answer: taskDetail(
    sampleTask({
      title: 'How many days are left until the end of the quarter?',
      result: {
        summary:
          'There are **15 days** left: the quarter ends on 30 June 2026.\n\n- 11 of them are working days\n- Nothing is planned for the last two',
        verification: 'unverified',
        evidence: [],
      },
    }),
    [CREATED, step('', { tool: 'task_complete' })],
  ),
  followUp: taskDetail(
    sampleTask({
      title: 'And by supplier?',
      state: 'running',
    }),
    [CREATED, step('Listed files in 2026-04')],
    {
      earlier: [
        {
          taskId: sampleId('task', 901),
          at: minutesAgo(90),
          said: [
            { who: 'user', text: 'Sort the invoices in Downloads by date' },
            { who: 'agent', text: 'The folder holds two copies.', note: true },
            { who: 'agent', text: 'Shall I delete the copies?' },
            { who: 'user', text: 'Yes, but never touch my tax folder' },
            {
              who: 'agent',
              text: 'Done. The **11 invoices** are in one folder per month.\n\nTwo of them had the same content, so I deleted the copies.',
            },
          ],
          steps: 14,
          ending: null,
        },
        {
          taskId: sampleId('task', 902),
          at: minutesAgo(50),
          said: [{ who: 'user', text: 'How much is it in all?' }],
          steps: 0,
          ending: 'Cancelled by you.',
        },
      ],
    },
  ),
  delegated: taskDetail(
    sampleTask({
      title: 'Plan the week from my calendar',
      state: 'waiting_for_resource',
      stateReason: 'Waiting for Research assistant to finish "Find a quiet café near the station".',
      execution: 'foreground',
      autonomy: 'trusted',
    }),
    [
      step('Read the calendar', { tool: 'calendar_read' }),
      step('Ask Research assistant to find a quiet café near the station', {
        tool: 'agents_delegate',
        state: 'awaiting_subtask',
      }),
      became(
        'running',
        'waiting_for_resource',
        'Waiting for Research assistant to finish "Find a quiet café near the station".',
      ),
    ],
    {
      subtasks: [
        sampleTask({ title: 'Find a quiet café near the station', state: 'running' }),
        sampleTask({ title: 'Read the opening hours of the library' }),
      ],
    },
  ),
}

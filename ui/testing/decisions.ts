import { type Action, type ActionDraft, summaryWith } from '@velmora/core/types'
import type { ApprovalView } from '../../src/shared/bridge/index.ts'
import { HEADLINES, minutesAgo, sampleApproval, sampleId } from './samples.ts'

/** An approval whose text reads as the engine writes it. */
function approvalFor(
  draft: Pick<ActionDraft, 'class' | 'summary' | 'targets'> & Partial<Action>,
  reason: string,
  fields: Partial<ApprovalView> = {},
): ApprovalView {
  const targets = draft.targets.map(({ kind, value }) => `${kind}: ${value}`)
  return sampleApproval({
    action: {
      tool: 'files_delete',
      consequential: true,
      reversible: true,
      needsForeground: false,
      payloadDigest: '5d0c2f0be1',
      digest: '9b1e44c07a5d3f28e6b90412c7ad51f3806e2b9d47c1a05f',
      ...draft,
    },
    preview: [draft.summary, ...targets, `Why Velmora is asking: ${reason}`].join('\n'),
    reason,
    cause: fields.grantTargets
      ? { kind: 'outside_grants', targets: fields.grantTargets }
      : { kind: 'class', class: draft.class },
    ...fields,
  })
}

const RUN = 'npm install --save-dev "@types/node@22" && npm run build -- --mode production'

/** One approval of every kind that looks different. */
export const APPROVALS = {
  delete: approvalFor(
    {
      class: 'delete',
      summary: 'Delete the file /home/ana/Downloads/invoice-0412 (1).pdf',
      targets: [{ kind: 'path', value: '/home/ana/Downloads/invoice-0412 (1).pdf' }],
      reversible: false,
    },
    '"delete" actions need the user\'s approval.',
  ),
  send: approvalFor(
    {
      class: 'communicate',
      tool: 'browser_click',
      ...summaryWith('Click button "Send" on mail.example.com', { words: 'sends or submits something' }),
      targets: [
        { kind: 'url', value: 'https://mail.example.com/compose?draft=8812' },
        { kind: 'text', value: 'button "Send"' },
      ],
      reversible: false,
    },
    '"communicate" actions need the user\'s approval.',
    {
      id: sampleId('apr', 2),
      requestedAt: minutesAgo(0.5),
      taskId: sampleId('task', 999),
      details: [
        { label: 'To', value: 'landlord@example.com' },
        { label: 'Message', value: 'Dear Ms Olsen,\n\nthe new rent is fine with me.\n\nAna' },
      ],
      pictured: true,
    },
  ),
  publish: approvalFor(
    {
      class: 'publish',
      tool: 'browser_click',
      ...summaryWith('Click button "Publish" on club.example.com', { words: 'publishes something' }),
      targets: [
        { kind: 'url', value: 'https://club.example.com/posts/40' },
        { kind: 'text', value: 'button "Publish"' },
      ],
      reversible: false,
    },
    '"publish" actions need the user\'s approval.',
    {
      id: sampleId('apr', 7),
      details: [
        { label: 'Page', value: 'Edit post' },
        { label: 'Text', value: 'From January, membership costs 90 euro.\nFamilies pay 120 euro.' },
        { label: 'Title', value: 'New fees', folds: true },
        { label: 'Template', value: 'Default', folds: true },
        {
          label: 'The page says',
          value:
            'Status: Draft · Visible to everyone · Publish at once\nCategories\nTags\n9 words\nImage\nAuthor\nAddress\nOrder',
          folds: true,
        },
      ],
      pictured: true,
    },
  ),
  firstUse: approvalFor(
    {
      class: 'navigate',
      tool: 'browser_navigate',
      summary: 'Open https://example.com/news',
      targets: [{ kind: 'domain', value: 'example.com' }],
    },
    'First use of domain "example.com", which is not in this agent\'s allowed list.',
    {
      id: sampleId('apr', 3),
      taskId: HEADLINES.id,
      requestedAt: minutesAgo(0.2),
      grantTargets: [{ kind: 'domain', value: 'example.com' }],
      opens:
        'Approving also lets Velmora read, click and type on example.com without asking, in this conversation.',
    },
  ),
  secondFile: approvalFor(
    {
      class: 'observe',
      tool: 'files_read',
      summary: 'Read the file /home/ana/Diary/2026-06-02.txt',
      targets: [{ kind: 'path', value: '/home/ana/Diary/2026-06-02.txt' }],
    },
    'First use of path "/home/ana/Diary/2026-06-02.txt", which is not in this agent\'s allowed list.',
    {
      id: sampleId('apr', 5),
      requestedAt: minutesAgo(0.1),
      said: 'The first day says nothing of the boat, so I go on with the second one.',
      grantTargets: [{ kind: 'path', value: '/home/ana/Diary/2026-06-02.txt', is: 'file' }],
      opens: 'Approving also lets Velmora read this file without asking, in this conversation.',
      folder: { kind: 'path', value: '/home/ana/Diary' },
    },
  ),
  nextNewFile: approvalFor(
    {
      class: 'write_local',
      tool: 'files_write',
      summary: 'Create the file /home/ana/Spanish/Flashcards/02 la cocina.md',
      targets: [
        { kind: 'path', value: '/home/ana/Spanish/Flashcards/02 la cocina.md' },
        { kind: 'text', value: 'la cocina\n\nthe kitchen' },
      ],
    },
    '"write_local" asks first by default.',
    {
      id: sampleId('apr', 6),
      folder: { kind: 'path', value: '/home/ana/Spanish/Flashcards', forNewTexts: true },
    },
  ),
  firstOfThree: approvalFor(
    {
      class: 'delete',
      summary: 'Delete the file /home/ana/Downloads/invoice-0412 (1).pdf',
      targets: [{ kind: 'path', value: '/home/ana/Downloads/invoice-0412 (1).pdf' }],
    },
    '"delete" actions need the user\'s approval.',
    {
      id: sampleId('apr', 7),
      details: [{ label: 'What it holds now', value: 'Can be put back for a month' }],
      alike: ['/home/ana/Downloads/tickets (1).pdf', '/home/ana/Downloads/setup.exe'].map((value, index) => ({
        toolCallId: sampleId('tc', index),
        digest: '9b1e44c07a5d3f28',
        version: '5d0c2f0be1',
        value,
      })),
    },
  ),
  run: approvalFor(
    {
      class: 'execute',
      tool: 'terminal_run',
      summary: `Run "${RUN}" in /home/ana/projects/studio-site`,
      targets: [
        { kind: 'command', value: RUN },
        { kind: 'path', value: '/home/ana/projects/studio-site' },
      ],
      reversible: false,
    },
    '"execute" asks first by default.',
    { id: sampleId('apr', 4), expiresAt: minutesAgo(1), requestedAt: minutesAgo(1441) },
  ),
} as const

import type { Idea } from './suggestionOf.ts'

interface Template {
  /** Who says one of these about their work may want it. */
  readonly words: RegExp
  readonly idea: Idea
}

export const TEMPLATES: readonly Template[] = [
  {
    words: /\b(downloads?|new files?)\b/i,
    idea: {
      title: 'Morning summary of new files in Downloads',
      prompt:
        'List the files that arrived in my Downloads folder since yesterday and summarise what each one is. Do not move, change or delete anything.',
      cron: '0 8 * * 1-5',
      missed: 'run_once',
      autonomy: 'suggest',
      rationale: 'You mentioned files arriving in Downloads.',
      value: 3,
      effort: 1,
      risk: 1,
      reliability: 'high',
      permissions: ['Read files in your Downloads folder'],
      needs: ['Allow your Downloads folder (asked on first use)'],
      estimatedCostUsd: 0.1,
    },
  },
  {
    words: /\b(invoices?|receipts?|bills?)\b/i,
    idea: {
      title: 'Collect new invoices into one folder',
      prompt:
        'Find invoice and receipt files that arrived in Downloads this week and copy them into my Invoices folder, then list what was copied with dates and totals where visible. Never delete the originals.',
      cron: '0 16 * * 5',
      missed: 'run_once',
      autonomy: 'guided',
      rationale: 'You mentioned invoices or receipts.',
      value: 4,
      effort: 2,
      risk: 2,
      reliability: 'high',
      permissions: ['Read Downloads', 'Save copies into your Invoices folder (asks first)'],
      needs: ['Your Invoices folder'],
      estimatedCostUsd: 0.25,
    },
  },
  {
    words: /\b(e-?mails?|inbox|gmail|outlook|mail)\b/i,
    idea: {
      title: 'Morning inbox digest (read-only)',
      prompt:
        'Read the unread messages in my inbox and give me a short digest: who wrote, what they want, and what looks urgent. Do not reply, archive or send anything.',
      cron: '30 8 * * 1-5',
      missed: 'skip',
      autonomy: 'suggest',
      rationale: 'You mentioned email.',
      value: 4,
      effort: 2,
      risk: 2,
      reliability: 'medium',
      permissions: ['Read your mailbox in the browser or the mail app (no sending)'],
      needs: ['A connection to your mail (Connections → Connect a service)'],
      estimatedCostUsd: 0.3,
    },
  },
  {
    words: /\b(reports?|status update|weekly update|summary for (my )?(boss|team|client))\b/i,
    idea: {
      title: 'Draft the weekly status report',
      prompt:
        'Draft my weekly status report from the files I changed this week in my work folder: what was done, what is next, what is blocked. Save nothing; show me the draft.',
      cron: '0 15 * * 5',
      missed: 'run_once',
      autonomy: 'suggest',
      rationale: 'You mentioned a recurring report.',
      value: 4,
      effort: 2,
      risk: 1,
      reliability: 'medium',
      permissions: ['Read your work folder'],
      needs: ['Your work folder'],
      estimatedCostUsd: 0.3,
    },
  },
  {
    words: /\b(meetings?|calendar|appointments?)\b/i,
    idea: {
      title: 'Tomorrow’s meetings briefing',
      prompt:
        'Look at tomorrow’s calendar and give me a short briefing for each meeting: time, who, and what it is about. Do not accept, decline or change anything.',
      cron: '30 17 * * 1-5',
      missed: 'skip',
      autonomy: 'suggest',
      rationale: 'You mentioned meetings or a calendar.',
      value: 3,
      effort: 2,
      risk: 1,
      reliability: 'medium',
      permissions: ['Read your calendar'],
      needs: ['A connection to your calendar'],
      estimatedCostUsd: 0.15,
    },
  },
  {
    words: /\b(github|pull requests?|issues?|repos?|repository)\b/i,
    idea: {
      title: 'Morning summary of new GitHub activity',
      prompt:
        'Summarise new issues, pull requests and review requests on my GitHub repositories since yesterday. Do not comment, merge or change anything.',
      cron: '0 9 * * 1-5',
      missed: 'skip',
      autonomy: 'suggest',
      rationale: 'You mentioned GitHub.',
      value: 3,
      effort: 2,
      risk: 1,
      reliability: 'high',
      permissions: ['Read your GitHub repositories'],
      needs: ['A connection to GitHub'],
      estimatedCostUsd: 0.15,
    },
  },
  {
    words: /\b(excel|spreadsheets?|csv|workbook)\b/i,
    idea: {
      title: 'Weekly check of your main spreadsheet',
      prompt:
        'Open my main spreadsheet export (CSV) and point out anything that looks wrong or missing this week. Change nothing.',
      cron: '0 10 * * 1',
      missed: 'run_once',
      autonomy: 'suggest',
      rationale: 'You mentioned spreadsheets.',
      value: 2,
      effort: 2,
      risk: 1,
      reliability: 'medium',
      permissions: ['Read the folder with your spreadsheet exports'],
      needs: ['The folder with your spreadsheet exports'],
      estimatedCostUsd: 0.15,
    },
  },
]

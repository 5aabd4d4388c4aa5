import type { PolicyRule } from '@velmora/core/types'
import type { OperatorView } from '../../src/shared/bridge/index.ts'

export const OPERATOR: OperatorView = {
  id: 'operator',
  name: 'Velmora',
  purpose: 'Completes tasks on this computer.',
  model: 'claude-opus-5-5',
  effort: 'medium',
  grants: {
    tools: ['*'],
    apps: ['notepad.exe', 'excel.exe'],
    directories: ['/home/ana/Documents/Invoices 2026', '/home/ana/Downloads'],
    domains: [],
    scope: 'open',
  },
}

export const RULES: readonly PolicyRule[] = [
  {
    id: 'rule-reports',
    createdAt: '2026-06-01T10:00:00.000Z',
    effect: 'allow',
    source: 'workflow',
    note: 'Saving the weekly report',
    tools: ['files_write', 'files_move'],
    classes: ['write_local'],
    targets: [{ kind: 'path', pattern: '/home/ana/Documents/Reports/**' }],
    agentIds: ['operator'],
    expiresAt: '2026-06-30T10:00:00.000Z',
  },
  {
    id: 'rule-mail',
    createdAt: '2026-06-02T10:00:00.000Z',
    effect: 'ask',
    source: 'user',
    classes: ['communicate'],
    origins: ['schedule', 'remote'],
  },
  { id: 'rule-terminal', createdAt: '2026-06-03T10:00:00.000Z', effect: 'deny', tools: ['terminal_*'] },
]

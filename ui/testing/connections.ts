import type { Connection, ConnectionConfig, ConnectionPlan } from '../../src/shared/bridge/index.ts'
import { minutesAgo } from './samples.ts'

const NOTHING = { tools: [], domains: [], apps: [], directories: [] }

export function sampleConnection(
  service: string,
  config: ConnectionConfig,
  more: Partial<Connection> = {},
): Connection {
  const key = service.toLowerCase().replace(' ', '-')
  return {
    id: `conn_${key.replace('-', '')}0000000000000000`,
    service,
    key,
    config,
    status: 'connected',
    detail: 'Not tested yet.',
    capabilities: NOTHING,
    hasSecret: false,
    lastTest: { at: minutesAgo(30), ok: true, detail: '' },
    createdAt: minutesAgo(9_000),
    updatedAt: minutesAgo(30),
    ...more,
  }
}

const tool = (mcpName: string, description: string, enabled = false, readOnly = false) => ({
  mcpName,
  description,
  enabled,
  readOnly,
  toldChars: 2_400,
})

export const GITHUB = sampleConnection(
  'GitHub',
  {
    method: 'mcp',
    command: '/usr/local/bin/github-mcp-server',
    args: ['stdio'],
    secretEnv: 'GITHUB_PERSONAL_ACCESS_TOKEN',
    tools: [
      tool('list_issues', 'List issues in a repository, with filters.', true, true),
      tool('create_issue', 'Create a new issue in a repository.', true),
      tool('get_file_contents', 'Get the contents of a file or folder.'),
      tool('merge_pull_request', 'Merge a pull request.'),
    ],
  },
  {
    detail: 'The server publishes 4 tools; 2 allowed for agents.',
    capabilities: { ...NOTHING, tools: ['github_list_issues', 'github_create_issue'] },
    hasSecret: true,
  },
)

export const CONNECTIONS: readonly Connection[] = [
  GITHUB,
  sampleConnection(
    'Outlook',
    { method: 'browser', domains: ['outlook.office.com'] },
    {
      status: 'available_browser',
      detail:
        'Velmora can work on outlook.office.com in its own browser profile. If a site asks you to sign in, Velmora pauses — that step is yours.',
      capabilities: { ...NOTHING, domains: ['outlook.office.com'] },
      lastTest: { at: minutesAgo(900), ok: true, detail: '' },
    },
  ),
  sampleConnection(
    'Studio wiki',
    {
      method: 'api',
      baseUrl: 'https://wiki.example.com/api',
      testPath: '/me',
      auth: { kind: 'bearer' },
      headers: {},
    },
    {
      detail: 'Test request to /api/me succeeded. Reads run directly; every change asks you first.',
      hasSecret: true,
      trouble: {
        kind: 'token',
        detail:
          'Studio wiki refuses the token: it may have expired or been revoked. Get a new one there and press “Replace token”.',
      },
    },
  ),
]

export const NOTION_PLAN: ConnectionPlan = {
  service: 'Notion',
  known: true,
  existing: [],
  options: [
    {
      method: 'api',
      title: 'Notion’s API with an internal integration',
      what: 'Reads (and, if you allow it, edits) only the pages you share with the integration; changes ask first.',
      needs: ['An internal integration token, and the pages shared with that integration.'],
      status: 'requires_setup',
      preset: {
        method: 'api',
        baseUrl: 'https://api.notion.com/v1',
        testPath: '/users/me',
        auth: { kind: 'bearer' },
        headers: { 'Notion-Version': '2022-06-28' },
      },
    },
    {
      method: 'browser',
      title: 'Through the web browser (www.notion.so)',
      what: 'Reads and edits pages in Notion on the web; changes ask first.',
      needs: [
        'You sign in once in Velmora’s own browser profile — Velmora never types or stores your password.',
      ],
      status: 'available_browser',
      preset: { method: 'browser', domains: ['www.notion.so'] },
    },
    {
      method: 'manual',
      title: 'A step you do yourself',
      what: 'Velmora prepares everything and tells you exactly what to do in the service; you do that step.',
      needs: [],
      status: 'requires_participation',
      preset: { method: 'manual', steps: '' },
    },
  ],
  notes: [
    'Nothing is called connected until a test succeeds. Sign-in, two-factor and CAPTCHA steps are always yours: Velmora pauses for them and never bypasses them or stores passwords.',
    'Receiving webhooks is not available: Velmora never listens on a network port.',
  ],
}

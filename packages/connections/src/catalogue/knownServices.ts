import type { ApiConfig, Way } from '../types.ts'

export interface KnownService {
  readonly key: string
  readonly name: string
  readonly aliases: readonly string[]
  readonly ways: readonly Way[]
}

/** Services whose ways are ready-made. */
export const KNOWN: readonly KnownService[] = [
  {
    key: 'github',
    name: 'GitHub',
    aliases: ['github', 'git hub'],
    ways: [
      {
        method: 'mcp',
        title: 'GitHub’s MCP server',
        what: 'Issues, pull requests and files through the tools GitHub’s own server publishes; you choose which tools to allow.',
        needs: [
          'Install GitHub’s MCP server yourself and give Velmora its full path.',
          'A fine-grained personal access token with only the repositories it needs.',
        ],
        preset: {
          method: 'mcp',
          command: '',
          args: ['stdio'],
          secretEnv: 'GITHUB_PERSONAL_ACCESS_TOKEN',
          tools: [],
        },
      },
      api({
        title: 'GitHub’s REST API with a scoped token',
        what: 'Reads (and, if you allow it, changes) through api.github.com; every change asks you first.',
        needs: 'A fine-grained personal access token with only the access it needs.',
        baseUrl: 'https://api.github.com',
        testPath: '/user',
        headers: { Accept: 'application/vnd.github+json', 'X-GitHub-Api-Version': '2022-11-28' },
      }),
      browser('github.com', 'Reads and works on github.com pages in Velmora’s own browser profile.'),
    ],
  },
  {
    key: 'gmail',
    name: 'Gmail',
    aliases: ['gmail', 'google mail'],
    ways: [
      browser(
        'mail.google.com',
        'Reads mail and prepares drafts in the browser; sending always asks you first.',
      ),
    ],
  },
  {
    key: 'google-calendar',
    name: 'Google Calendar',
    aliases: ['google calendar', 'gcal', 'calendar'],
    ways: [
      browser(
        'calendar.google.com',
        'Reads your calendar and prepares events in the browser; creating or changing events asks first.',
      ),
    ],
  },
  {
    key: 'outlook',
    name: 'Outlook',
    aliases: ['outlook', 'microsoft outlook', 'office 365 mail', 'microsoft 365'],
    ways: [
      desktop('outlook.exe', 'Outlook'),
      browser(
        'outlook.office.com',
        'Reads mail and prepares drafts in Outlook on the web; sending always asks you first.',
      ),
    ],
  },
  {
    key: 'slack',
    name: 'Slack',
    aliases: ['slack'],
    ways: [
      api({
        title: 'Slack’s Web API with a bot token',
        what: 'Reads channels the bot is in and, if you allow it, posts; every post asks you first.',
        needs: 'A Slack app you create in your workspace, with a bot token limited to the scopes it needs.',
        baseUrl: 'https://slack.com/api',
        testPath: '/auth.test',
      }),
      browser('app.slack.com', 'Reads and drafts messages in Slack on the web; sending asks first.'),
    ],
  },
  {
    key: 'notion',
    name: 'Notion',
    aliases: ['notion'],
    ways: [
      api({
        title: 'Notion’s API with an internal integration',
        what: 'Reads (and, if you allow it, edits) only the pages you share with the integration; changes ask first.',
        needs: 'An internal integration token, and the pages shared with that integration.',
        baseUrl: 'https://api.notion.com/v1',
        testPath: '/users/me',
        headers: { 'Notion-Version': '2022-06-28' },
      }),
      browser('www.notion.so', 'Reads and edits pages in Notion on the web; changes ask first.'),
    ],
  },
  {
    key: 'excel',
    name: 'Excel',
    aliases: ['excel', 'microsoft excel', 'spreadsheet'],
    ways: [
      desktop('excel.exe', 'Excel'),
      files({
        title: 'Workbooks in a folder',
        what: 'Velmora reads and writes files in a folder you choose (CSV and text directly; workbooks through Excel).',
        needs: 'The folder the files live in.',
      }),
    ],
  },
  {
    key: 'word',
    name: 'Word',
    aliases: ['word', 'microsoft word'],
    ways: [
      desktop('winword.exe', 'Word'),
      files({
        title: 'Documents in a folder',
        what: 'Velmora reads and writes files in a folder you choose.',
        needs: 'The folder the documents live in.',
      }),
    ],
  },
]

function browser(domain: string, what: string): Way {
  return {
    method: 'browser',
    title: `Through the web browser (${domain})`,
    what,
    needs: [
      'You sign in once in Velmora’s own browser profile — Velmora never types or stores your password.',
    ],
    preset: { method: 'browser', domains: [domain] },
  }
}

function desktop(app: string, label: string): Way {
  return {
    method: 'desktop',
    title: `Through the ${label} app on this computer`,
    what: `Velmora operates ${label} with the mouse and keyboard, while you watch (it needs the desktop free).`,
    needs: [`${label} installed and signed in.`],
    preset: { method: 'desktop', apps: [app] },
  }
}

interface Described {
  readonly title: string
  readonly what: string
  readonly needs: string
}

function files({ needs, ...described }: Described): Way {
  return {
    method: 'files',
    ...described,
    needs: [needs],
    preset: { method: 'files', directories: [] },
  }
}

function api(given: Described & Pick<ApiConfig, 'baseUrl' | 'testPath'> & Partial<ApiConfig>): Way {
  const { title, what, needs, baseUrl, testPath, headers = {} } = given
  return {
    method: 'api',
    title,
    what,
    needs: [needs],
    preset: { method: 'api', baseUrl, testPath, auth: { kind: 'bearer' }, headers },
  }
}

import type { Way } from '../types.ts'

const SITE = /^[\p{L}\p{M}\p{Nd}-]+(\.[\p{L}\p{M}\p{Nd}-]+)+$/u
const PASSWORD_IS_YOURS = 'You sign in once — Velmora never types or stores your password.'

/** For many services somebody publishes one. */
export const TOOL_SERVER: Way = {
  method: 'mcp',
  title: 'An MCP server for it',
  what: 'If the service publishes an MCP server, Velmora can use the tools you allow from it.',
  needs: [
    'Install the server yourself and give Velmora its full path (Velmora never installs software for you).',
  ],
  preset: { method: 'mcp', command: '', args: [], secretEnv: null, tools: [] },
}

/** Ways that may work for a service that Velmora knows nothing about but the name. */
export function otherWays(name: string): readonly Way[] {
  const lower = name.toLowerCase()
  const isApp = lower.endsWith('.exe')
  const isSite = !isApp && SITE.test(name)
  return [
    TOOL_SERVER,
    {
      method: 'api',
      title: 'Its documented API with a scoped token',
      what: 'Reads through the API, and changes that ask you first.',
      needs: ['The API’s base address and a token with only the access it needs.'],
      preset: { method: 'api', baseUrl: '', testPath: '/', auth: { kind: 'bearer' }, headers: {} },
    },
    {
      method: 'browser',
      title: `Through the web browser${isSite ? ` (${lower})` : ''}`,
      what: 'Works on its website in Velmora’s own browser profile.',
      needs: isSite ? [PASSWORD_IS_YOURS] : ['The website address.', PASSWORD_IS_YOURS],
      preset: { method: 'browser', domains: isSite ? [lower] : [] },
    },
    {
      method: 'desktop',
      title: `Through ${isApp ? name : 'its app'} on this computer`,
      what: 'Operates the app with the mouse and keyboard while you watch. Apps with poor accessibility information are less reliable; apps running as administrator cannot be controlled.',
      needs: isApp ? [] : ['The app’s program name (e.g. myapp.exe).'],
      preset: { method: 'desktop', apps: isApp ? [lower] : [] },
    },
    {
      method: 'files',
      title: 'Import and export through a folder',
      what: 'You export from the service into a folder (or import from one); Velmora works on the files.',
      needs: ['The folder.'],
      preset: { method: 'files', directories: [] },
    },
  ]
}

import { CONNECTION_LIMITS, TOKEN_VARIABLE } from '@velmora/connections/types'
import { GRANT_LIMITS } from '@velmora/core/types'
import {
  InvalidInput,
  oneOf,
  optionalRecord,
  optionalStr,
  record2,
  str,
  strArray,
} from '@velmora/ground/validate'

const METHODS = ['mcp', 'api', 'browser', 'desktop', 'files', 'manual'] as const
const FIELDS = [
  'method',
  'command',
  'args',
  'secretEnv',
  'variables',
  'tools',
  'baseUrl',
  'testPath',
  'auth',
  'headers',
  'domains',
  'apps',
  'directories',
  'steps',
] as const
type Fields = { readonly [Field in (typeof FIELDS)[number]]?: unknown }

/** How an outside service is reached. The form sends every method's fields; only the chosen one's are kept. */
export function parseConnectionConfig(value: unknown) {
  const fields = record2(value, 'The connection settings', FIELDS)
  const method = oneOf(fields.method, 'The method', METHODS)
  switch (method) {
    case 'mcp':
      return { method, ...toolServer(fields) }
    case 'api':
      return { method, ...api(fields) }
    case 'browser':
      return {
        method,
        domains: list(fields.domains, 'Websites', CONNECTION_LIMITS.entries, GRANT_LIMITS.domains),
      }
    case 'desktop':
      return { method, apps: list(fields.apps, 'Apps', CONNECTION_LIMITS.entries, GRANT_LIMITS.apps) }
    case 'files':
      return {
        method,
        directories: list(fields.directories, 'Folders', CONNECTION_LIMITS.entries, GRANT_LIMITS.directories),
      }
    case 'manual':
      return { method, steps: optionalStr(fields.steps, 'The steps', { max: CONNECTION_LIMITS.steps }) ?? '' }
  }
}

export function parseSecret(value: unknown): string {
  return str(value, 'The token', {
    max: 4000,
    pattern: /^[\x21-\x7e]+$/,
    patternHint: 'The token should be a single line with no spaces. Paste it again from the service.',
  })
}

/** The server itself says which tools it has. */
function toolServer({ command, args, secretEnv, variables }: Fields) {
  return {
    command: str(command, 'The server program', { max: 1000 }),
    args: list(args, 'Arguments', CONNECTION_LIMITS.arguments, CONNECTION_LIMITS.argument),
    secretEnv:
      secretEnv === undefined || secretEnv === null
        ? null
        : str(secretEnv, 'The token variable', {
            max: CONNECTION_LIMITS.tokenVariable,
            pattern: TOKEN_VARIABLE,
            patternHint: 'The token variable name must look like MY_SERVICE_TOKEN.',
          }),
    ...(variables !== undefined && { variables: serverVariables(variables) }),
    tools: [],
  }
}

function serverVariables(value: unknown) {
  if (!Array.isArray(value) || value.length > CONNECTION_LIMITS.variables)
    throw new InvalidInput(`At most ${CONNECTION_LIMITS.variables} settings.`)
  return value.map(item => {
    const fields = record2(item, 'A setting', ['name', 'value'])
    const name = str(fields.name, 'The name of a setting', { max: CONNECTION_LIMITS.tokenVariable })
    const text = optionalStr(fields.value, name, { max: CONNECTION_LIMITS.variable })
    return fields.value === undefined ? { name } : { name, value: text ?? '' }
  })
}

/** The values of a server's hidden settings. */
export function parseSecretVariables(value: unknown): Readonly<Record<string, string>> {
  const given = Object.entries(optionalRecord(value, 'The hidden settings'))
  if (given.length > CONNECTION_LIMITS.variables)
    throw new InvalidInput(`At most ${CONNECTION_LIMITS.variables} settings.`)
  return Object.fromEntries(
    given.map(([name, text]) => [
      str(name, 'The name of a setting', { max: CONNECTION_LIMITS.tokenVariable, pattern: TOKEN_VARIABLE }),
      str(text, 'A hidden setting', { max: 4000 }),
    ]),
  )
}

function api(fields: Fields) {
  const auth = record2(fields.auth, 'Authentication', ['kind', 'name'])
  const kind = oneOf(auth.kind, 'Authentication', ['bearer', 'header', 'none'])
  const settings = {
    headers: fixedHeaders(fields.headers),
    baseUrl: str(fields.baseUrl, 'The base address', { max: 500 }),
    testPath: str(fields.testPath ?? '/', 'The test path', { max: 500 }),
  }
  if (kind !== 'header') return { ...settings, auth: { kind } }
  return {
    ...settings,
    auth: { kind, name: str(auth.name, 'The token header name', { max: CONNECTION_LIMITS.headerName }) },
  }
}

function fixedHeaders(value: unknown): Readonly<Record<string, string>> {
  const headers = Object.entries(optionalRecord(value, 'The fixed headers'))
  if (headers.length > 20) throw new InvalidInput('At most 20 fixed headers.')
  const checked = headers.map(([name, text]) => [
    str(name, 'A header name', { max: CONNECTION_LIMITS.headerName }),
    str(text, `The ${name.slice(0, 40)} header`, { max: CONNECTION_LIMITS.headerValue }),
  ])
  const result: Readonly<Record<string, string>> = Object.fromEntries(checked)
  // Without its blanks, a name may have become a forbidden one.
  record2(result, 'The fixed headers')
  return result
}

function list(value: unknown, name: string, maxItems: number, maxLength: number): readonly string[] {
  return strArray(value ?? [], name, maxItems, maxLength)
}

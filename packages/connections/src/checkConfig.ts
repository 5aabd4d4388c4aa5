import { statSync } from 'node:fs'
import { isAbsolutePath } from '@velmora/core'
import { isLoopback } from '@velmora/ground'
import { requestUrl } from './api/requestUrl.ts'
import { ConnectionError } from './ConnectionError.ts'
import { CONNECTION_LIMITS, TOKEN_VARIABLE } from './limits.ts'
import type { ApiAuth, ApiConfig, ConnectionConfig, McpConfig } from './types.ts'

/** The name as it is stored. */
export function validService(name: string): string {
  const service = name.replace(/\s+/g, ' ').trim()
  if (!service) throw new ConnectionError('Name the app or service.')
  const longest = CONNECTION_LIMITS.service
  if (service.length > longest)
    throw new ConnectionError(`The name is too long (${longest} characters at most).`)
  return service
}

/** The settings as they are stored; a server connection keeps the tools that the present one has. */
export function checkConfig(config: ConnectionConfig, present?: ConnectionConfig): ConnectionConfig {
  switch (config.method) {
    case 'files':
      return {
        method: 'files',
        directories: checkList(config.directories, 'folder', text =>
          isAbsolutePath(text) ? undefined : 'is not a full folder path.',
        ),
      }
    case 'browser': {
      const domains = checkList(config.domains, 'website', text =>
        SITE.test(text) ? undefined : 'is not a website name (use example.com).',
      )
      return { method: 'browser', domains: lowerCase(domains) }
    }
    case 'desktop': {
      const apps = checkList(config.apps, 'app', text =>
        PROGRAM.test(text) ? undefined : 'is not a program name (use myapp.exe).',
      )
      return { method: 'desktop', apps: lowerCase(apps) }
    }
    case 'manual':
      return { method: 'manual', steps: config.steps.trim().slice(0, CONNECTION_LIMITS.steps) }
    case 'api':
      return checkApi(config)
    case 'mcp':
      return { ...checkServer(config), tools: present?.method === 'mcp' ? present.tools : [] }
  }
}

const SITE = /^(?:\*\.)?[\p{L}\p{M}\p{Nd}-]+(?:\.[\p{L}\p{M}\p{Nd}-]+)+$/u
const PROGRAM = /^[^\\/:*?"<>|]+\.exe$/i
const HEADER_NAME = /^[A-Za-z0-9-]+$/
/** A token belongs into the protected storage, not into a header that everybody can read. */
const SECRET_HEADERS = ['authorization', 'cookie', 'proxy-authorization']

function checkList(
  items: readonly string[],
  label: string,
  problemOf: (text: string) => string | undefined,
): readonly string[] {
  const list = [...new Set(items.map(item => item.trim()).filter(Boolean))]
  if (list.length === 0) throw new ConnectionError(`Add at least one ${label}.`)
  const most = CONNECTION_LIMITS.entries
  if (list.length > most) throw new ConnectionError(`At most ${most} ${label}s.`)
  for (const item of list) {
    const problem = problemOf(item)
    if (problem) throw new ConnectionError(`"${item}" ${problem}`)
  }
  return list
}

function lowerCase(list: readonly string[]): readonly string[] {
  return [...new Set(list.map(item => item.toLowerCase()))]
}

function checkApi({ baseUrl: address, testPath: path, auth, headers }: ApiConfig): ApiConfig {
  const baseUrl = checkBaseUrl(address)
  const testPath = path.trim() || '/'
  if (!requestUrl(baseUrl, { path: testPath }))
    throw new ConnectionError('The test path must start with "/" and stay under the base address.')
  for (const [name, value] of Object.entries(headers)) checkHeader(name, value)
  return { method: 'api', baseUrl, testPath, auth: checkAuth(auth), headers }
}

function checkBaseUrl(address: string): string {
  if (!URL.canParse(address)) throw new ConnectionError('The base address is not a valid web address.')
  const url = new URL(address)
  const isLocal = url.protocol === 'http:' && isLoopback(url.hostname)
  if (url.protocol !== 'https:' && !isLocal)
    throw new ConnectionError('API connections use https (plain http only for this computer).')
  if (url.username || url.password)
    throw new ConnectionError('Put the token in the token field, never in the address.')
  if (url.search || url.hash) throw new ConnectionError('The base address cannot have a query or fragment.')
  return `${url.origin}${url.pathname}`.replace(/\/+$/, '')
}

function checkHeader(name: string, value: string): void {
  if (!isHeaderName(name) || SECRET_HEADERS.includes(name.toLowerCase()))
    throw new ConnectionError(`"${name}" cannot be a fixed header (tokens go in the token field).`)
  if (value.length > CONNECTION_LIMITS.headerValue)
    throw new ConnectionError(`The "${name}" header is too long.`)
}

function isHeaderName(name: string): boolean {
  return HEADER_NAME.test(name) && name.length <= CONNECTION_LIMITS.headerName
}

function checkAuth(auth: ApiAuth): ApiAuth {
  if (auth.kind === 'header' && !isHeaderName(auth.name))
    throw new ConnectionError('The token header name is not valid.')
  return auth
}

function checkServer({
  command: path,
  args,
  secretEnv,
  variables = [],
}: McpConfig): Omit<McpConfig, 'tools'> {
  const command = path.trim()
  if (!isAbsolutePath(command))
    throw new ConnectionError(
      'Give the full path of the MCP server program you installed (Velmora never installs one for you).',
    )
  if (!statSync(command, { throwIfNoEntry: false })?.isFile())
    throw new ConnectionError(`There is no program at ${command}.`)
  const { arguments: most, argument: longest, tokenVariable } = CONNECTION_LIMITS
  if (args.length > most || args.some(argument => argument.length > longest))
    throw new ConnectionError('Too many or too long arguments.')
  if (secretEnv !== null && !(TOKEN_VARIABLE.test(secretEnv) && secretEnv.length <= tokenVariable))
    throw new ConnectionError('The token variable name must look like MY_SERVICE_TOKEN.')
  const names = [secretEnv, ...variables.map(({ name }) => name)].filter(name => name !== null)
  for (const [index, name] of names.entries()) {
    if (!TOKEN_VARIABLE.test(name))
      throw new ConnectionError(`The setting "${name}" must look like MAIL_HOST.`)
    if (names.indexOf(name) < index) throw new ConnectionError(`${name} is given twice.`)
  }
  if (variables.length > CONNECTION_LIMITS.variables)
    throw new ConnectionError(`At most ${CONNECTION_LIMITS.variables} settings.`)
  return { method: 'mcp', command, args, secretEnv, ...(variables.length > 0 && { variables }) }
}

import type {
  ApiAuth,
  ConnectionConfig,
  ConnectionMethod,
  ConnectionOption,
} from '../../../src/shared/bridge/index.ts'
import { splitLines } from '../../text/index.ts'

/** What the user can fill in, as it stands in the fields. A method uses those that it needs. */
export interface SetupForm {
  readonly name: string
  readonly program: string
  readonly argumentsText: string
  readonly tokenVariable: string
  readonly baseAddress: string
  readonly testPath: string
  readonly tokenKind: ApiAuth['kind']
  readonly headerName: string
  readonly headersText: string
  /** Websites, programs or folders. */
  readonly itemsText: string
  readonly stepsText: string
}

/** The form as it opens, with what the chosen way proposes. */
export function setupForm(service: string, { preset }: ConnectionOption): SetupForm {
  return { ...EMPTY, name: service, ...presetFields(preset) }
}

const EMPTY: SetupForm = {
  name: '',
  program: '',
  argumentsText: '',
  tokenVariable: '',
  baseAddress: '',
  testPath: '/',
  tokenKind: 'bearer',
  headerName: '',
  headersText: '',
  itemsText: '',
  stepsText: '',
}

function presetFields(preset: ConnectionConfig): Partial<SetupForm> {
  switch (preset.method) {
    case 'mcp':
      return {
        program: preset.command,
        argumentsText: preset.args.join('\n'),
        tokenVariable: preset.secretEnv ?? '',
      }
    case 'api':
      return {
        baseAddress: preset.baseUrl,
        testPath: preset.testPath,
        tokenKind: preset.auth.kind,
        headerName: preset.auth.kind === 'header' ? preset.auth.name : '',
        headersText: Object.entries(preset.headers)
          .map(([name, value]) => `${name}: ${value}`)
          .join('\n'),
      }
    case 'browser':
      return { itemsText: preset.domains.join('\n') }
    case 'desktop':
      return { itemsText: preset.apps.join('\n') }
    case 'files':
      return { itemsText: preset.directories.join('\n') }
    case 'manual':
      return { stepsText: preset.steps }
  }
}

/** Whether the way that is set up needs a token as the form stands. */
export function asksForToken(method: ConnectionMethod, { tokenVariable, tokenKind }: SetupForm): boolean {
  return method === 'mcp' ? tokenVariable.trim() !== '' : method === 'api' && tokenKind !== 'none'
}

/** The settings that the form describes; the main process checks them. */
export function connectionConfig(method: ConnectionMethod, form: SetupForm): ConnectionConfig {
  switch (method) {
    case 'mcp':
      return {
        method,
        command: form.program.trim(),
        args: splitLines(form.argumentsText),
        secretEnv: form.tokenVariable.trim() || null,
        tools: [],
      }
    case 'api':
      return {
        method,
        baseUrl: form.baseAddress.trim(),
        testPath: form.testPath.trim() || '/',
        auth:
          form.tokenKind === 'header'
            ? { kind: 'header', name: form.headerName.trim() }
            : { kind: form.tokenKind },
        headers: headersOf(form.headersText),
      }
    case 'browser':
      return { method, domains: splitLines(form.itemsText) }
    case 'desktop':
      return { method, apps: splitLines(form.itemsText) }
    case 'files':
      return { method, directories: splitLines(form.itemsText) }
    case 'manual':
      return { method, steps: form.stepsText }
  }
}

function headersOf(text: string): Readonly<Record<string, string>> {
  const headers = splitLines(text)
    .filter(line => line.includes(':'))
    .map(line => {
      const colon = line.indexOf(':')
      return [line.slice(0, colon).trim(), line.slice(colon + 1).trim()]
    })
  return Object.fromEntries(headers)
}

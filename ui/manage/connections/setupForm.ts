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
  readonly settings: readonly ServerSetting[]
  readonly baseAddress: string
  readonly testPath: string
  readonly tokenKind: ApiAuth['kind']
  readonly headerName: string
  readonly headersText: string
  /** Websites, programs or folders. */
  readonly itemsText: string
  readonly stepsText: string
}

/** What a server is told besides. The value of a hidden one is a secret, and stands elsewhere. */
export interface ServerSetting {
  readonly id: number
  readonly name: string
  readonly value: string
  readonly isHidden: boolean
  /** Its hidden value is kept already. */
  readonly isStored: boolean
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
  settings: [],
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
        settings: (preset.variables ?? []).map(({ name, value }, id) => ({
          id,
          name,
          value: value ?? '',
          isHidden: value === undefined,
          isStored: value === undefined,
        })),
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

/** The settings that the form describes; the main process checks them. */
export function connectionConfig(method: ConnectionMethod, form: SetupForm): ConnectionConfig {
  switch (method) {
    case 'mcp':
      return {
        method,
        command: form.program.trim(),
        args: splitLines(form.argumentsText),
        secretEnv: form.tokenVariable.trim() || null,
        ...(form.settings.some(isNamed) && {
          variables: form.settings
            .filter(isNamed)
            .map(({ name, value, isHidden }) => ({ name: name.trim(), ...(!isHidden && { value }) })),
        }),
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

/** The values of hidden settings by their names; one that wasn't typed stays as it is stored. */
export function secretVariables(
  { settings }: SetupForm,
  typed: Readonly<Record<number, string>>,
): Readonly<Record<string, string>> {
  const given = settings.filter(setting => isNamed(setting) && setting.isHidden && typed[setting.id])
  return Object.fromEntries(given.map(({ id, name }) => [name.trim(), typed[id] ?? '']))
}

function isNamed({ name }: ServerSetting): boolean {
  return name.trim() !== ''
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

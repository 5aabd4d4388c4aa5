import type { ApiAuth, ConnectionMethod } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Select, type SelectProps } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { splitLines } from '../../text/index.ts'
import { capitals } from './capitals.ts'
import type { SetupForm } from './setupForm.ts'

interface FieldsProps {
  readonly form: SetupForm
  readonly onChange: (fields: Partial<SetupForm>) => void
}

/** What a method needs to know besides the name and the token. */
export function SetupFields({ method, ...props }: FieldsProps & { readonly method: ConnectionMethod }) {
  const { form, onChange } = props
  switch (method) {
    case 'mcp':
      return <ServerFields {...props} />
    case 'api':
      return <ApiFields {...props} />
    case 'files':
      return <FolderFields {...props} />
    case 'browser':
    case 'desktop':
      return (
        <Area
          label={
            method === 'browser'
              ? 'Websites (one per line)'
              : 'App program names (one per line, e.g. outlook.exe)'
          }
          value={form.itemsText}
          onChange={itemsText => onChange({ itemsText })}
        />
      )
    case 'manual':
      return (
        <Area
          label="What you do yourself (optional)"
          value={form.stepsText}
          onChange={stepsText => onChange({ stepsText })}
        />
      )
  }
}

function ServerFields({ form, onChange }: FieldsProps) {
  const { busy, error, act } = useAction()
  const choose = () =>
    act(async () => {
      const program = await velmora.chooseProgram()
      if (program) onChange({ program })
    })
  return (
    <>
      <div className="field">
        <label htmlFor="server-program">Server program (full path of the server you installed)</label>
        <div className="with-button">
          <input
            id="server-program"
            className="text-field code"
            autoComplete="off"
            spellCheck={false}
            value={form.program}
            onChange={event => onChange({ program: event.target.value })}
          />
          <button type="button" className="button" disabled={busy} onClick={choose}>
            Choose…
          </button>
        </div>
        <ErrorNote error={error} />
      </div>
      <Area
        label="Arguments (one per line)"
        value={form.argumentsText}
        onChange={argumentsText => onChange({ argumentsText })}
      />
      <label className="field">
        <span>Token goes to the server as (optional)</span>
        <input
          className="text-field code"
          placeholder="SERVICE_TOKEN"
          autoComplete="off"
          spellCheck={false}
          value={form.tokenVariable}
          onChange={event => onChange({ tokenVariable: capitals(event) })}
        />
      </label>
    </>
  )
}

const TOKEN_KINDS: SelectProps<ApiAuth['kind']>['options'] = [
  { value: 'bearer', label: 'Authorization: Bearer …' },
  { value: 'header', label: 'A custom header' },
  { value: 'none', label: 'No token' },
]

function ApiFields({ form, onChange }: FieldsProps) {
  const { baseAddress, testPath, tokenKind, headerName, headersText } = form
  return (
    <>
      <div className="columns">
        <label className="field">
          <span>Base address</span>
          <input
            className="text-field"
            placeholder="https://api.example.com/v1"
            autoComplete="off"
            spellCheck={false}
            value={baseAddress}
            onChange={event => onChange({ baseAddress: event.target.value })}
          />
        </label>
        <label className="field">
          <span>Test request (a harmless read)</span>
          <input
            className="text-field"
            autoComplete="off"
            spellCheck={false}
            value={testPath}
            onChange={event => onChange({ testPath: event.target.value })}
          />
        </label>
      </div>
      <div className="columns">
        <div className="field">
          <span>Token is sent as</span>
          <Select
            label="Token is sent as"
            value={tokenKind}
            options={TOKEN_KINDS}
            onChange={kind => onChange({ tokenKind: kind })}
          />
        </div>
        {tokenKind === 'header' && (
          <label className="field">
            <span>Token header name</span>
            <input
              className="text-field"
              placeholder="X-Api-Key"
              autoComplete="off"
              spellCheck={false}
              value={headerName}
              onChange={event => onChange({ headerName: event.target.value })}
            />
          </label>
        )}
      </div>
      <Area
        label="Fixed headers (Name: value, one per line)"
        value={headersText}
        onChange={text => onChange({ headersText: text })}
      />
    </>
  )
}

function FolderFields({ form, onChange }: FieldsProps) {
  const { busy, error, act } = useAction()
  const add = () =>
    act(async () => {
      const folder = await velmora.chooseDirectory()
      if (folder) onChange({ itemsText: [...splitLines(form.itemsText), folder].join('\n') })
    })
  return (
    <div className="field">
      <Area
        label="Folders (one per line)"
        value={form.itemsText}
        onChange={itemsText => onChange({ itemsText })}
      />
      <button type="button" className="button small" disabled={busy} onClick={add}>
        Add folder…
      </button>
      <ErrorNote error={error} />
    </div>
  )
}

interface AreaProps {
  readonly label: string
  readonly value: string
  readonly onChange: (text: string) => void
}

function Area({ label, value, onChange }: AreaProps) {
  return (
    <label className="field">
      <span>{label}</span>
      <textarea
        className="text-field area code"
        rows={2}
        spellCheck={false}
        value={value}
        onChange={event => onChange(event.target.value)}
      />
    </label>
  )
}

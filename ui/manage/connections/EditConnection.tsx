import type { Connection } from '../../../src/shared/bridge/index.ts'
import { useDraft } from '../../store/drafts.ts'
import { type BegunSetup, ConnectionSetup } from './ConnectionSetup.tsx'
import { methodLabel } from './connectionLabels.ts'
import { setupForm } from './setupForm.ts'

/** A connection's settings as they are, to be put right. */
export function EditConnection({
  connection: { id, service, config, status },
  onDone,
}: {
  readonly connection: Connection
  readonly onDone: () => void
}) {
  const option = {
    method: config.method,
    title: `Edit ${service}`,
    what: methodLabel({ config }),
    needs: [],
    status,
    preset: config,
  }
  const present: BegunSetup = { option, form: setupForm(service, option), madeId: id }
  const [begun, write] = useDraft(`connection/${id}`, present)
  const end = () => {
    write(present)
    onDone()
  }
  return (
    <ConnectionSetup
      label={`Edit ${service}`}
      begun={{ ...begun, option }}
      onChange={write}
      onTested={end}
      onCancel={end}
    />
  )
}

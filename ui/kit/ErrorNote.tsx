import { showWhole } from './showWhole.ts'

/** Why the last action failed, in sight beside the control that started it; nothing without an error. */
export function ErrorNote({ error }: { readonly error: string | null | undefined }) {
  return error ? (
    <p ref={showWhole} className="error-note" role="alert">
      {error}
    </p>
  ) : null
}

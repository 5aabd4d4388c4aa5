/** Why the last action failed, beside the control that started it; nothing without an error. */
export function ErrorNote({ error }: { readonly error: string | null | undefined }) {
  return error ? (
    <p className="error-note" role="alert">
      {error}
    </p>
  ) : null
}

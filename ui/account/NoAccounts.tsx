/** In place of all that needs an account, until there is a service for them. */
export function NoAccounts() {
  return <p className="hint">Accounts aren’t available yet. Everything on this computer works without one.</p>
}

/** Where other pages lead to choose the tools of a connection. */
export function toolsAnchor(connectionId: string): string {
  return `tools-${connectionId}`
}

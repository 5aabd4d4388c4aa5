/** Whether this computer's model serves the user's other devices. */
export interface NodeStatus {
  /** The switch "Accept requests from my other devices". */
  readonly enabled: boolean
  readonly state: 'off' | 'waiting' | 'connecting' | 'connected' | 'offline' | 'error'
  /** A sentence that explains the state. */
  readonly reason: string
  /** What must happen first, in sentences, while it waits. */
  readonly missing: readonly string[]
  readonly deviceId: string | null
  readonly apiOrigin: string
  /** The account sends requests here. */
  readonly routingEnabled: boolean
  /** Requests answered completely, of all times. */
  readonly served: number
  readonly lastRequestAt: string | null
  readonly activeJob: { readonly id: string; readonly model: string; readonly since: string } | null
}

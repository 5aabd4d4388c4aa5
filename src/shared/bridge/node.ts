/** Serving the model of this computer to the user's other devices. */
export interface NodeStatus {
  readonly enabled: boolean
  readonly state: 'off' | 'waiting' | 'connecting' | 'connected' | 'offline' | 'error'
  readonly reason: string
}

export interface NodeMethods {
  getNodeStatus(): Promise<NodeStatus>
  setAcceptRemote(on: boolean): Promise<NodeStatus>
}

import type { NodeStatus } from '@velmora/sharing/types'

export type { NodeStatus } from '@velmora/sharing/types'

export interface NodeMethods {
  getNodeStatus(): Promise<NodeStatus>
  setAcceptRemote(on: boolean): Promise<NodeStatus>
}

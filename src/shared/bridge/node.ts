import type { NodeStatus } from '@velmora/node/types'

export type { NodeStatus } from '@velmora/node/types'

export interface NodeMethods {
  getNodeStatus(): Promise<NodeStatus>
  setAcceptRemote(on: boolean): Promise<NodeStatus>
}

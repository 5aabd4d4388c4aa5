import { bool } from '@velmora/ground/validate'
import type { NodeService } from '@velmora/sharing'
import type { NodeMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'

export function nodeMethods(node: NodeService): Handlers<NodeMethods> {
  return {
    getNodeStatus: () => node.status(),
    setAcceptRemote: enabled => node.setEnabled(bool(enabled, 'Accept requests from my other devices')),
  }
}

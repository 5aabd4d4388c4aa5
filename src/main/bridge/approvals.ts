import type { SqliteStore, TaskEngine } from '@velmora/core'
import { NOTE_LIMIT, type PolicyRule } from '@velmora/core/types'
import { AgreedPrograms, type Agreement } from '@velmora/git'
import {
  bool,
  entityId,
  InvalidInput,
  oneOf,
  optionalRecord,
  optionalStr,
  ruleId,
} from '@velmora/ground/validate'
import type { ApprovalMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'
import { approvalView } from './views.ts'

interface ApprovalServices {
  readonly engine: TaskEngine
  readonly store: SqliteStore
}

/** Decisions, and the rules that the user let Velmora remember. */
export function approvalMethods({ engine, store }: ApprovalServices): Handlers<ApprovalMethods> {
  const agreed = new AgreedPrograms(store)
  const listRules = () => [...store.listRules(), ...agreed.list().map(ruleOf)]
  return {
    listPendingApprovals: () => engine.listPendingApprovals().map(approval => approvalView(approval, store)),
    foreseenPicture: toolCallId => {
      const picture = engine.foreseenPicture(entityId(toolCallId, 'Tool call id'))
      return picture ? `data:${picture.mediaType};base64,${picture.dataBase64}` : ''
    },
    decideApproval: (approvalId, decision, options) => {
      const fields = optionalRecord(options, 'The decision options', ['note', 'remember', 'folder', 'alike'])
      const note = optionalStr(fields.note, 'The note', { max: NOTE_LIMIT })
      const remember = fields.remember !== undefined && bool(fields.remember, 'Remember')
      const folder = fields.folder !== undefined && bool(fields.folder, 'Folder')
      const alike = fields.alike !== undefined && bool(fields.alike, 'Alike')
      const decided = oneOf(decision, 'The decision', ['approve', 'reject'])
      const approves = decided === 'approve'
      const approval = engine.decideApproval(
        entityId(approvalId, 'Approval id'),
        decided,
        { kind: 'local' },
        {
          ...(note !== undefined && { note }),
          remember: remember && approves,
          folder: folder && approves,
          alike: alike && approves,
        },
      )
      return approvalView(approval, store)
    },
    listRules,
    deleteRule: id => {
      const wanted = ruleId(id)
      if (!listRules().some(rule => rule.id === wanted)) throw new InvalidInput('That rule no longer exists.')
      store.deleteRule(wanted)
      agreed.remove(wanted)
      return listRules()
    },
  }
}

/** What the user let git do for a project, as they see it among their other permissions. */
function ruleOf({ id, createdAt, folder, text }: Agreement): PolicyRule {
  return {
    id,
    createdAt,
    effect: 'allow',
    source: 'user',
    note: `Git runs or follows what came with this project: ${text.replaceAll('\n', ', ')}`,
    targets: [{ kind: 'path', pattern: folder }],
  }
}

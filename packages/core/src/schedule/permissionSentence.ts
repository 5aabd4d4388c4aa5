import { plainLine } from '@velmora/ground'
import type { RunPermission } from '../types/runPermission.ts'

/** What a run may do, for the user and for the model; without its full stop. */
export function permissionSentence(permission: RunPermission): string {
  switch (permission.kind) {
    case 'use':
      return plainLine(`Use the ${NOUNS[permission.target.kind]} ${permission.target.value}`)
    case 'step':
      return plainLine(permission.sentence)
    case 'control':
      return 'Take the mouse and keyboard'
  }
}

const NOUNS = {
  app: 'program',
  path: 'file or folder',
  domain: 'site',
  url: 'site',
  command: 'program',
  text: 'text',
}

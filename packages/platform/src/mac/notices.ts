import { execFile } from 'node:child_process'
import { messageOf } from '@velmora/ground'
import type { Notices } from '../platform.ts'

/** The texts are the script's arguments and never part of it, so nothing in them can act. */
const SCRIPT = [
  'on run texts',
  'display notification (item 2 of texts) with title (item 1 of texts)',
  'end run',
]

/** Notifications in the name of macOS's script runner, which can't tell of a click. */
export const notices: Notices = {
  supported: async () => true,
  show({ title, body }, { fail }) {
    const args = [...SCRIPT.flatMap(line => ['-e', line]), title, body]
    execFile('osascript', args, error => {
      if (error) fail(messageOf(error))
    })
  },
}

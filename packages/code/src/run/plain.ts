const CONTROL = /\x1b\[[\d;?]*[ -/]*[@-~]/g
/**
 * Such as the address of a link. It ends at BEL or at ESC and a backslash. The next one's beginning ends the search, or
 * many without an end would be read again and again.
 */
const SYSTEM_COMMAND = /\x1b\][^\x07\x1b]*(?:\x1b(?![\\\]])[^\x07\x1b]*)*(?:\x07|\x1b\\)/g

/** Output for a reader without a terminal: no colours, and each state of a redrawn line on a line of its own. */
export function plain(output: string): string {
  return output
    .replace(CONTROL, '')
    .replace(SYSTEM_COMMAND, '')
    .replace(/\r(?!\n)/g, '\n')
}

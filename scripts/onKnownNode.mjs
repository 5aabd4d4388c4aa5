/**
 * Loads a command of this repository where the computer's Node.js can run it, and else says what to install. What runs
 * before that, here and in the command itself, has to be in words that Node.js 12 can read.
 */
export function onKnownNode(load) {
  const { node } = process.versions
  if (Number(node.split('.')[0]) >= OLDEST) {
    load()
    return
  }
  console.error(
    `Velmora needs Node.js ${OLDEST} or newer, and this is ${node}. Install a newer one, then try again.`,
  )
  process.exit(1)
}

/** npm 8, which comes with it, is the first that can fetch a newer Node.js and install with it. */
const OLDEST = 16

import { isBuiltin } from 'node:module'

/** Lets the build of a page fail when something of Node.js gets into it: the page would break as it runs. */
export const withoutNode = {
  name: 'without-node',
  enforce: 'pre',
  resolveId(source, importer) {
    if (isBuiltin(source)) this.error(`Pages have no Node.js, but ${importer} imports "${source}".`)
  },
}

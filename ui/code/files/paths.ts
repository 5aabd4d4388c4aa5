/** Paths of the project, with "/" between their parts. */

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** Empty at the top. */
export const folderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))

/** As the project names a file that somebody wrote as "./src/a.ts", "/src/a.ts" or with backslashes. */
export const plainPath = (path: string): string => path.replaceAll('\\', '/').replace(/^\.?\/+/, '')

export const joinPath = (folder: string, name: string): string => (folder ? `${folder}/${name}` : name)

export const isWithin = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(`${folder}/`)

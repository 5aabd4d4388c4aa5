// The one way into git. Begin reading at prepareGit.ts.

export * from './AgreedPrograms.ts'
export { agentsGitEnvironment } from './environment.ts'
export { type GitLine, gitLine, isLook, withoutLfs } from './gitLine.ts'
export * from './lookWithGit.ts'
export type * from './PreparedGit.ts'
export { prepareGit } from './prepareGit.ts'
export { leadsBack } from './Repository.ts'
export type { RefusalOf } from './refusalOfAny.ts'
export { type GitResult, type GitRun, runGit } from './runGit.ts'
export { mayReachOthers } from './staysHere.ts'

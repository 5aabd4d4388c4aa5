// The one way into git. Begin reading at prepareGit.ts.

export * from './AgreedPrograms.ts'
export { agentsGitEnvironment } from './environment.ts'
export { folderOf, type GitLine, gitLine } from './gitLine.ts'
export { lookWithGit, stageWithGit } from './lookWithGit.ts'
export type * from './PreparedGit.ts'
export { prepareGit } from './prepareGit.ts'
export { leadsBack } from './Repository.ts'
export type { RefusalOf } from './refusalOfAny.ts'
export type { GitResult, GitRun } from './runGit.ts'
export { runPrepared } from './runPrepared.ts'
export { isLook, isPlain, mayReachOthers, placesIn, useOf } from './useOf.ts'

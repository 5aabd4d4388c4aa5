// Several models that answer one question, read each other and agree on a verdict.

export { CouncilService, type CouncilServiceDeps } from './CouncilService.ts'

export { CouncilService, type CouncilServiceDeps } from './CouncilService.ts'

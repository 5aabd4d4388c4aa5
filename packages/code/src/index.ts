export { CodeService, type CodeServiceDeps } from './CodeService.ts'
export type { LocalModels } from './models/CodeModels.ts'

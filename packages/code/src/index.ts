// The code workspace: a project with its files, commands, git, plug-ins and assistant.

export { CodeService, type CodeServiceDeps } from './CodeService.ts'
export type { LocalModels } from './models/CodeModels.ts'

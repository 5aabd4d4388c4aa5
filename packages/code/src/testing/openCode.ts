import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { AgreedPrograms } from '@velmora/git'
import { until } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { onTestFinished } from 'vitest'
import { CodeService, type CodeServiceDeps } from '../CodeService.ts'
import type { LocalModels, RunningModel } from '../models/CodeModels.ts'
import type { CodeAiEvent, CodeAnswer, CodeOperation, CodeOperations, RunEvent } from '../types/index.ts'

/** A code workspace in a folder of its own, with a project open, that is asked as the page asks it. */
export async function openCode(
  files: Readonly<Record<string, string>> = {},
  change: Partial<CodeServiceDeps> = {},
) {
  const home = temporaryFolder()
  const root = join(home, 'project')
  mkdirSync(root)
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  const ai: CodeAiEvent[] = []
  const runs: RunEvent[] = []
  const logged: string[] = []
  const picks: (string | null)[] = []
  const create = () =>
    new CodeService({
      file: join(home, 'code.json'),
      projectsDir: join(home, 'projects'),
      ai: localModels([]),
      agreed: new AgreedPrograms(),
      anthropicKey: () => undefined,
      spent() {},
      mayAct: () => true,
      pickFolder: async () => picks.shift() ?? null,
      reveal: async () => {},
      aiEvent: event => ai.push(event),
      runEvent: event => runs.push(event),
      log: { info: message => logged.push(message) },
      ...change,
    })
  const service = create()
  onTestFinished(() => service.shutdown())

  async function code<Operation extends CodeOperation>(
    operation: Operation,
    ...input: Parameters<CodeOperations[Operation]>
  ): Promise<CodeAnswer<Operation>> {
    return (await service.handle(operation, input[0])) as CodeAnswer<Operation>
  }
  /** All that is told of a request, once it has ended. */
  const eventsOf = async (chatId: string): Promise<readonly CodeAiEvent[]> => {
    const told = () => ai.filter(event => event.chatId === chatId)
    const ended = await until(() => told().some(({ t }) => t === 'done' || t === 'error'), 20_000)
    if (!ended) throw new Error(`The request did not end: ${JSON.stringify(told())}`)
    return told()
  }
  picks.push(root)
  await code('openFolder')
  const read = (path: string) => readFileSync(join(root, path), 'utf8')
  return { home, root, service, create, code, ai, runs, logged, picks, eventsOf, read }
}

/** Models that run already and stay so. */
export function localModels(running: readonly (RunningModel & { parameters?: number; coding?: boolean })[]) {
  const models: LocalModels = {
    localEndpoints: () => running,
    status: () => ({
      models: running.map(({ modelId, parameters = 1, coding = false }) => {
        return { id: modelId, name: modelId.toUpperCase(), parameters, coding, uncensored: false }
      }),
      installed: running.map(model => ({ ...model, sizeBytes: 100 })),
      server: {
        state: 'ready',
        modelId: running[0]?.modelId ?? null,
        variantId: running[0]?.variantId ?? null,
      },
      companions: [],
      companionLoading: null,
    }),
    load: () => Promise.reject(new Error('Nothing is loaded here.')),
    loadCompanion: () => Promise.reject(new Error('Nothing is loaded here.')),
  }
  return models
}

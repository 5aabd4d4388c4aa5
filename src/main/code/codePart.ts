import { homedir } from 'node:os'
import { join } from 'node:path'
import { CodeService, type LocalModels } from '@velmora/code'
import { AgreedPrograms } from '@velmora/git'
import { anthropicKey } from '../account/anthropicKey.ts'
import { bookOwnAnswers } from '../account/bookOwnAnswers.ts'
import type { AppContext } from '../app/AppContext.ts'
import type { ServicePart } from '../services/ServicePart.ts'

/** The code workspace, whose assistant can use the models on this computer. */
export function codePart({ platform, services, window }: AppContext, ai: LocalModels): ServicePart {
  const { paths, secrets, log, engine, store } = services
  const service = new CodeService({
    file: join(paths.userData, 'code.json'),
    projectsDir: join(homedir(), 'Velmora Projects'),
    ai,
    agreed: new AgreedPrograms(store),
    anthropicKey: () => anthropicKey(secrets),
    spent: bookOwnAnswers(services, 'code assistant'),
    mayAct: () => engine.isAutomationEnabled(),
    pickFolder: title => platform.dialogs.pickFolder({ title, mayCreate: true }, window.get()),
    reveal: path => platform.desktop.showInFolder(path),
    aiEvent: event => window.send({ type: 'code.ai', event }),
    runEvent: event => window.send({ type: 'code.run', event }),
    log,
  })
  return {
    name: 'code',
    service,
    bridge: () => ({ code: (operation, input) => service.handle(operation, input) }),
    attach() {
      // Whoever stops all automation means the assistant too.
      const offEngine = engine.subscribe(event => {
        if (event.type === 'automation.changed' && !event.enabled) service.stopAssistant()
      })
      // The next page knows nothing of it: nobody could stop it any more, or approve what it asks for.
      const offPage = window.subscribe(event => {
        if (event !== 'listening') service.stopAssistant()
      })
      return () => {
        offEngine()
        offPage()
      }
    },
    stop: () => service.shutdown(),
  }
}

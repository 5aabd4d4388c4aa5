import { readFileSync } from 'node:fs'
import {
  AiService,
  type AiServiceDeps,
  type Catalog,
  detectHardware,
  type HardwareInfo,
} from '@velmora/models'
import type { AppContext } from '../app/AppContext.ts'
import { resolveAiDir } from '../start/localFolders.ts'

export function createAiService({ platform, services, smoke }: AppContext): AiService {
  const { installed, version } = platform.host
  const { store, log, paths } = services
  return new AiService({
    dir: resolveAiDir({ installed, isolated: smoke ? paths.userData : undefined }),
    settings: store,
    log,
    appVersion: version,
    // Gigabytes are no part of a self-check.
    autoBuiltIn: !smoke,
    ...(installed ? {} : testComputer()),
  })
}

/**
 * A development build can stand in for another computer with other models: the file that VELMORA_AI_TEST_COMPUTER
 * names holds its `catalog`, and in `hardware` what is different there.
 */
function testComputer(): Pick<AiServiceDeps, 'catalog' | 'detect'> {
  const file = process.env.VELMORA_AI_TEST_COMPUTER?.trim()
  if (!file) return {}
  const { hardware, catalog }: { readonly hardware: Partial<HardwareInfo>; readonly catalog: Catalog } =
    JSON.parse(readFileSync(file, 'utf8'))
  return { catalog, detect: async folder => ({ ...(await detectHardware({ folder })), ...hardware }) }
}

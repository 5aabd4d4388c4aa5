import { join } from 'node:path'
import { Redactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { SecretStore } from '../account/secrets.ts'

/** A secret store whose protected storage is always open. */
export function openSecrets(): Promise<SecretStore> {
  return SecretStore.open({
    file: join(temporaryFolder(), 'secrets.json'),
    redactor: new Redactor(),
    vault: {
      available: async () => true,
      seal: async text => Buffer.from(text),
      open: async data => ({ text: Buffer.from(data).toString(), sealAgain: false }),
    },
  })
}

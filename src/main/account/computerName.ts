import { hostname } from 'node:os'

const MAX_NAME = 60

/** As other devices and the account show this computer. */
export function computerName(): string {
  return hostname().slice(0, MAX_NAME)
}

// What Velmora knows of the user's work, and the automations that fit it.

export { DiscoveryError } from './DiscoveryError.ts'
export { DiscoveryService } from './DiscoveryService.ts'

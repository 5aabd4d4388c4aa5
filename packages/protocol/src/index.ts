// What this computer and its peers sign, seal and send each other. Every byte of it is a contract with them.

export * from './bytes.ts'
export * from './canonical.ts'
export * from './commands.ts'
export * from './crypto.ts'
export * from './frames.ts'
export * from './handshake.ts'
export * from './pairing.ts'
export * from './pairingCode.ts'
export * from './permissions.ts'
export * from './ReplayGuard.ts'
export * from './Session.ts'

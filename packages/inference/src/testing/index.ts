// For the tests of every package: model services on loopback, which refuse what the real ones refuse.

export * from './anthropicServer.ts'
export * from './chatServer.ts'
export * from './turnServer.ts'

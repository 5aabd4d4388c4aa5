export * from './Phone.ts'
export * from './relay.ts'

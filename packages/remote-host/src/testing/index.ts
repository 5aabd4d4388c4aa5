export * from './Phone.ts'
export * from './pushService.ts'
export * from './relay.ts'

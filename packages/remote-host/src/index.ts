// This computer as the host that the user's other devices reach.

export * from './DeviceRegistry.ts'
export * from './HostIdentity.ts'
export type { DevicePushState } from './host/pushState.ts'
export * from './host/RemoteApi.ts'
export * from './host/RemoteService.ts'
export * from './PinVerifier.ts'
export * from './push/notices.ts'
export * from './push/PushNotifier.ts'
export * from './push/PushSender.ts'
export * from './push/postPush.ts'
export * from './relay/RelayTransport.ts'
export * from './relay/WebSocketRelayTransport.ts'

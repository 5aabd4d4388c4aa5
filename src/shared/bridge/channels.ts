export const REQUEST_CHANNEL_PREFIX = 'velmora:'
export const EVENT_CHANNEL = 'velmora:event'

/** The only thing a request ever answers. */
export type IpcResult<T = unknown> =
  { readonly ok: true; readonly value?: T } | { readonly ok: false; readonly error: string }

import { timingSafeEqual as equalInTime, getRandomValues } from 'node:crypto'

// Bytes travel as base64url text without padding everywhere in the protocol.

export function utf8(text: string): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(text)
}

export function fromUtf8(bytes: Uint8Array): string {
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)
}

export function randomBytes(length: number): Uint8Array<ArrayBuffer> {
  return getRandomValues(new Uint8Array(length))
}

export function concat(...parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

export function toBase64Url(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64url')
}

const BASE64_URL = /^([A-Za-z0-9_-]*)={0,2}$/

/** Padding is allowed. Fails for text that is anything else than base64url: the platform would skip what it can't read. */
export function fromBase64Url(text: string): Uint8Array<ArrayBuffer> {
  const digits = BASE64_URL.exec(text)?.[1]
  if (digits === undefined || digits.length % 4 === 1) throw new Error('This is not base64url text.')
  return new Uint8Array(Buffer.from(digits, 'base64url'))
}

/** The time it takes tells only about the lengths. */
export function timingSafeEqual(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && equalInTime(a, b)
}

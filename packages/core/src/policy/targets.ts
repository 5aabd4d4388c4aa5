import { domainToASCII } from 'node:url'
import { isWindows, systemPath } from '@velmora/ground'
import type { Target } from '../types/action.ts'
import { matchGlob } from './globs.ts'
import type { TargetPattern } from './rules.ts'

export * from './globs.ts'

// Compares what an action touches with the patterns of grants and rules. Nothing here throws.

/** Whether a rule's pattern covers a target. A domain pattern also covers the addresses of that domain. */
export function matchTarget(target: Target, { kind, pattern }: TargetPattern): boolean {
  if (target.kind !== kind && !(target.kind === 'url' && kind === 'domain')) return false
  if (kind === 'path') return matchPath(target.value, pattern)
  if (kind !== 'url' && kind !== 'domain') return matchGlob(target.value, pattern)
  const host = hostOf(target.value)
  if (host === undefined) return false
  if (kind === 'domain' || !pattern.includes('://')) return matchDomain(host, pattern)
  const url = canonicalUrl(target.value)
  return url !== undefined && matchGlob(url, pattern)
}

export function isAbsolutePath(text: string): boolean {
  return isWindows() ? /^(?:[A-Za-z]:[\\/]|[\\/]{2}[^\\/])/.test(text) : text.startsWith('/')
}

/** Windows doesn't tell paths apart by letter case. */
export function foldPathCase(text: string): string {
  return isWindows() ? text.replace(/[A-Z]+/g, capitals => capitals.toLowerCase()) : text
}

/** The comparable form of a path. A relative one is resolved against the process's folder. */
export function normalisePath(text: string): string {
  const { resolve, sep } = systemPath()
  const path = resolve(text).replace(/[\\/]+/g, sep)
  return foldPathCase(path.length > 3 && path.endsWith(sep) ? path.slice(0, -1) : path)
}

/** Whether the candidate is the folder or lies inside it. A relative path lies in nothing. */
export function isPathWithin(candidate: string, folder: string): boolean {
  if (!isAbsolutePath(candidate) || !isAbsolutePath(folder)) return false
  const { sep } = systemPath()
  const inner = normalisePath(candidate)
  const outer = normalisePath(folder)
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep)
}

/** The host of a web address or of a bare host name, in small letters. */
export function hostOf(text: string): string | undefined {
  const host = parseUrl(text)?.hostname.toLowerCase().replace(/\.$/, '')
  return host || undefined
}

/** A domain in comparable form; an internationalised one is spelt in ASCII. */
export function canonicalDomain(text: string): string {
  const domain = text.trim().toLowerCase().replace(/\.$/, '')
  return (/^[\p{L}\p{M}\p{Nd}.-]+$/u.test(domain) && domainToASCII(domain)) || domain
}

/** The pattern is "*" for every host, "*." and a domain for what lies below that domain, or a host. */
export function matchDomain(host: string, pattern: string): boolean {
  const candidate = canonicalDomain(host)
  const wanted = pattern.trim().toLowerCase()
  if (wanted === '*') return true
  if (!wanted.startsWith('*.')) return candidate === canonicalDomain(wanted)
  const ending = `.${canonicalDomain(wanted.slice(2))}`
  return candidate.endsWith(ending) && candidate.length > ending.length
}

/** A web address in comparable form, without user name and password. */
export function canonicalUrl(text: string): string | undefined {
  const url = parseUrl(text)
  const host = hostOf(text)
  if (!url || !host) return undefined
  const port = url.port && `:${url.port}`
  return `${url.protocol}//${host}${port}${url.pathname}${url.search}${url.hash}`
}

function matchPath(value: string, pattern: string): boolean {
  if (pattern.endsWith('\\**') || pattern.endsWith('/**')) {
    const folder = pattern.slice(0, -3)
    // A whole drive is only a folder with its separator.
    return isPathWithin(value, /^(?:[A-Za-z]:)?$/.test(folder) ? pattern.slice(0, -2) : folder)
  }
  const comparable = isAbsolutePath(pattern)
    ? normalisePath(pattern)
    : foldPathCase(pattern.replace(/[\\/]+/g, systemPath().sep))
  return matchGlob(normalisePath(value), comparable)
}

function parseUrl(text: string): URL | undefined {
  const address = text.trim()
  const absolute = address.includes('://') || isWebAddress(address) ? address : `https://${address}`
  return URL.canParse(absolute) ? new URL(absolute) : undefined
}

/** "https:/shop.example" is one too; in "localhost:3000" a host stands before the colon. */
function isWebAddress(text: string): boolean {
  return URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)
}

import { realpathSync, statSync } from 'node:fs'
import { parse, resolve } from 'node:path'
import { hostOf, isAbsolutePath, isPathWithin, OWN_DATA_KEPT } from '@velmora/core'
import { InvalidInput, str } from '@velmora/ground/validate'

/** The comparable forms of what a user lets the operator use: programs, folders and sites. */

/** A program's file name in small letters. */
export function normaliseApp2(value: unknown): string {
  const name = str(value, 'The app', {
    max: 100,
    pattern: /^[\p{L}\p{Nd}][\p{L}\p{Nd} ._+-]*$/u,
    patternHint: 'Enter the program file name, such as notepad.exe (no folders or wildcards).',
  }).toLowerCase()
  return process.platform === 'win32' && !name.includes('.') ? `${name}.exe` : name
}

/** An existing folder as the user wrote it, never one through which Velmora's own data can be reached. */
export function normaliseDirectory(value: unknown, userData: string): string {
  const text = str(value, 'The folder', { max: 1000 })
  if (!isAbsolutePath(text))
    throw new InvalidInput('Choose a full folder path, such as C:\\Users\\you\\Documents.')
  const folder = resolve(text)
  if (!isFolder(folder)) throw new InvalidInput('That folder does not exist.')
  if (parse(folder).root === folder)
    throw new InvalidInput('Choose a specific folder rather than a whole drive.')
  // A link may lead where the text does not.
  if (overlaps(folder, userData) || overlaps(realpathSync.native(folder), realpathSync.native(userData)))
    throw new InvalidInput(OWN_DATA_KEPT)
  return folder
}

/** At least two labels, the last of which begins with a letter. */
const DOMAIN = /^([a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z]([a-z0-9-]{0,61}[a-z0-9])?$/
const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/

/** A host, or "*." and a domain for all of its subdomains. A pasted web address keeps its host. */
export function normaliseDomain(value: unknown): string {
  const text = str(value, 'The site', { max: 253 }).toLowerCase()
  const wildcard = text.startsWith('*.')
  const host = wildcard ? text.slice(2) : (hostOf(text) ?? '')
  if (!DOMAIN.test(host) && (wildcard || (host !== 'localhost' && !IPV4.test(host))))
    throw new InvalidInput('Enter a site such as example.com, or *.example.com for all of its subdomains.')
  return wildcard ? `*.${host}` : host
}

function overlaps(a: string, b: string): boolean {
  return isPathWithin(a, b) || isPathWithin(b, a)
}

function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

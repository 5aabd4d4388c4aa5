import { join } from 'node:path'
import { isOneSite } from '@velmora/core/tools'
import { JsonFile } from '@velmora/ground'
import { hostnameOf } from '../session/addresses.ts'

/** The sites that take a sign-in only from the browser in which it was made, which they know by the name that it gives itself. */
export class NameBoundSites {
  readonly #file: JsonFile<readonly string[]>
  #known: Promise<readonly string[]> | undefined

  constructor(profileDir: string) {
    this.#file = new JsonFile(join(profileDir, 'name-bound.json'), hostsIn)
  }

  async has(url: string): Promise<boolean> {
    const host = hostnameOf(url)
    return (await this.#all()).some(each => host && isOneSite(host, each))
  }

  async note(url: string, isBound: boolean): Promise<void> {
    const host = hostnameOf(url)
    if (!host) return
    const others = (await this.#all()).filter(each => !isOneSite(host, each))
    const known = isBound ? [...others, host] : others
    this.#known = Promise.resolve(known)
    // On a full disk, this lasts until Velmora ends.
    await this.#file.write(known).catch(() => {})
  }

  #all(): Promise<readonly string[]> {
    this.#known ??= this.#file.read().then(
      known => known ?? [],
      () => [],
    )
    return this.#known
  }
}

function hostsIn(content: unknown): readonly string[] | undefined {
  return Array.isArray(content) ? content.filter(each => typeof each === 'string') : undefined
}
